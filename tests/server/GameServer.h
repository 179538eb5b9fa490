#pragma once

#include "base/Base64.h"
#include "world/LoopbackServer.h"
#include "runtime/data/Json.h"
#include "runtime/net/Http.h"

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

// The game server as a test wants it: it decodes every command and answers by its name.
class GameServer {
public:
    struct Command {
        std::string name;
        rt::Value record;
    };
    using Answer = std::function<std::string(const rt::Value& command)>; // the bytes to send; empty: none ever comes

    // An answer as a sound server sends it.
    static std::string json(const std::string& text) { return LoopbackServer::reply("200 OK", hollyfen::Base64::Encode(text)); }

    void on(const std::string& command, Answer answer) {
        const std::lock_guard lock(mutex_);
        answers_[command] = std::move(answer);
    }
    void on(const std::string& command, const std::string& reply) {
        on(command, [reply](const rt::Value&) { return reply; });
    }
    void setReachable(bool on) { reachable_ = on; }

    std::vector<Command> commands() const {
        const std::lock_guard lock(mutex_);
        return received_;
    }
    std::string names() const { // of all commands, in their order
        std::string names;
        for (const Command& command : commands()) names += (names.empty() ? "" : " ") + command.name;
        return names;
    }
    std::string url() const { return server_.url("/game"); }
    std::string pingUrl() const { return server_.url("/ping"); }

private:
    static std::string field(const std::string& request, const std::string& name) {
        const std::string form = "&" + request.substr(request.find("\r\n\r\n") + 4);
        const std::size_t at = form.find("&" + name + "=");
        if (at == std::string::npos) return {};
        const std::size_t from = at + name.size() + 2;
        return rt::urlDecode(form.substr(from, form.find('&', from) - from));
    }
    std::string serve(const std::string& request) {
        if (request.starts_with("GET ")) return LoopbackServer::reply(reachable_ ? "200 OK" : "503 Away", "1");
        const std::string name = field(request, "command");
        const rt::Value record = rt::json::parse(hollyfen::Base64::Decode(field(request, "data"))).value_or(rt::Value());
        Answer answer;
        {
            const std::lock_guard lock(mutex_);
            received_.push_back({name, record});
            if (const auto found = answers_.find(name); found != answers_.end()) answer = found->second;
        }
        return answer ? answer(record) : json("{}");
    }

    mutable std::mutex mutex_; // every caller is served on a thread of its own
    std::map<std::string, Answer> answers_;
    std::vector<Command> received_;
    std::atomic<bool> reachable_ = true;
    LoopbackServer server_{[this](const std::string& request) { return serve(request); }};
};
