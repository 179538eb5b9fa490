#pragma once

#include "world/World.h"

// A simulated game server without accounts. It answers a command with the response that the test has set, and any other command
// with an empty record.
class GameServer {
public:
    using Answer = std::function<std::string(const rt::Value& command)>; // returns the bytes to send; empty: never responds

    static std::string json(const std::string& text) { return world::Response::toCommand(text).bytes(); } // a valid response

    void on(const std::string& command, Answer answer) {
        world_.script(command,
                      [answer](const world::Request& request) { return world::Response{.raw = answer(request.record)}; });
    }
    void on(const std::string& command, const std::string& reply) { world_.script(command, world::Response{.raw = reply}); }
    void setReachable(bool on) { world_.set({on ? world::Condition::Up : world::Condition::Down}, "probe"); }

    std::vector<world::Request> commands() const { return world_.requests("game"); }
    std::string names() const { return world_.heard("game"); }
    std::string url() const { return world_.url("/scripted"); }
    std::string pingUrl() const { return world_.url("/ping.txt"); }

private:
    world::World world_;
};
