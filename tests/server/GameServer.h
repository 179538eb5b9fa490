#pragma once

#include "world/World.h"

// A simulated game server without accounts. Tests choose the response to a command with the function `setAnswer`. The response to
// all other commands is an empty record.
class GameServer {
public:
    // Returns the response as raw bytes. If it returns an empty text, the game never gets a response.
    using Answer = std::function<std::string(const rt::Value& command)>;

    // Returns a valid response that contains this JSON text.
    static std::string encodedAnswer(const std::string& text) { return world::Response::commandAnswer(text).bytes(); }

    void setAnswer(const std::string& command, Answer answer) {
        world_.setResponse(command, [answer](const world::Request& request) {
            return world::Response{.raw = answer(request.commandParameters)};
        });
    }
    void setAnswer(const std::string& command, const std::string& reply) {
        world_.setResponse(command, world::Response{.raw = reply});
    }
    void setReachable(bool on) { world_.setServerCondition({on ? world::Condition::Up : world::Condition::Down}, "probe"); }

    std::vector<world::Request> receivedCommands() const { return world_.requests("game"); }
    std::string receivedCommandNames() const { return world_.requestNames("game"); }
    std::string url() const { return world_.url("/scripted"); }
    std::string pingUrl() const { return world_.url("/ping.txt"); }

private:
    world::World world_;
};
