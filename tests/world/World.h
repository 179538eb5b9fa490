#pragma once

#include "runtime/net/Http.h"
#include "world/LoopbackServer.h"
#include "world/Wire.h"

#include <functional>
#include <map>
#include <mutex>

namespace world {

class World;

// One page or interface of a peer. A source file enters its own with `const Routes routes{{...}, ...};`.
struct Route {
    const char* peer;
    const char* path; // that ends in "/": all below it
    Response (*answer)(World& world, const Request& request);
    const char* field = nullptr; // only for forms that have it, where two peers share an address
};
struct Routes {
    Routes(std::initializer_list<Route> routes);
};

// How a peer is doing, on the game's time alone: a busy machine makes nobody late. Of the failures only Cut and Slip have done
// what they were asked.
struct Condition {
    enum Kind {
        Up,
        Down,
        Late,   // by seconds of the game, which may give up; the request has been done at once
        Silent, // until the game gives up
        Cut,
        Nonsense,
        Fault,   // the status 500, with JSON
        Refusal, // the word "error", a record with one, or nothing at all
        Slip     // the status 500 with the good answer
    } kind = Up;
    double seconds = 0;
};

// All that lies outside the game, on one port of this machine. Callers are served on threads of their own, one at a time, under
// the world's lock. A test looks at the state and changes it while the game has no request under way.
class World {
public:
    using Script = std::function<Response(const Request&)>;

    explicit World(const Value& saved = {});
    ~World();
    Value saved() const; // all the state, and the port

    std::string url(const std::string& path = {}) const { return server_.url(path); }
    Value servers();           // the settings that lead a game here, also its remote configuration; live
    static std::int64_t now(); // seconds; it goes with the clock of the device

    Value state(const std::string& concern); // a live record, empty at first
    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(mutex_); }

    void set(Condition condition, const std::string& peer = {}); // no peer: all of them
    Condition condition(const std::string& peer) const;
    // In place of the peer's own answer to the requests of this name, until it is called without a script.
    void script(const std::string& name, Script script = {});
    void script(const std::string& name, const Response& response);
    void answer(const std::string& command, const std::string& json) { script(command, Response::toCommand(json)); }

    // What has come, whatever became of it; the probe is left out. Peers are listed with commas; none: all.
    std::vector<Request> requests(const std::string& peers = {}) const;
    std::string heard(const std::string& peers = {}) const; // their names, joined by blanks
    Request last(const std::string& name) const;            // an empty one when none has come
    void forgetRequests();

    std::string serve(const std::string& bytes); // one request, as the socket hands it over
    pid_t fork() { return server_.fork(); }      // for a game in a process of its own; the world goes on in the parent

private:
    Response respond(const Route* route, const Request& request);
    Response nonsense();
    double delayOf(const rt::HttpRequest& request) const;

    mutable std::recursive_mutex mutex_;
    Value state_, servers_;
    std::map<std::string, Condition> conditions_; // under "": of all that have none of their own
    std::map<std::string, Script> scripts_;
    std::vector<Request> requests_;
    std::size_t nonsenses_ = 0, faults_ = 0;
    LoopbackServer server_; // last: its threads use the rest
};

} // namespace world
