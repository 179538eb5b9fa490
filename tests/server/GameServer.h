#pragma once

#include "world/World.h"

// A game server of the stand-in world that keeps no accounts: it answers a command as the test has scripted it, and any other
// with an empty record.
class GameServer {
public:
    using Answer = std::function<std::string(const rt::Value& command)>; // the bytes to send; empty: none ever comes

    static std::string json(const std::string& text) { return world::Response::toCommand(text).bytes(); } // a sound answer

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
