#pragma once

#include "runtime/net/Http.h"
#include "world/LoopbackServer.h"
#include "world/Wire.h"

#include <functional>
#include <map>
#include <mutex>

namespace world {

class World;

// A page or API of one server (a "peer"). A source file registers its pages with `const Routes routes{{...}, ...};`.
struct Route {
    const char* peer;
    const char* path; // a path that ends in "/" matches everything below it
    Response (*answer)(World& world, const Request& request);
    const char* field = nullptr; // if set: only forms with this field match; needed where two peers share a path
};
struct Routes {
    Routes(std::initializer_list<Route> routes);
};

// The condition of a peer. Delays count in game time, so a busy machine causes no timeouts. Under Cut and Slip, the game sees
// an error, but the server has carried out the request. Under the other failing conditions, it has not.
struct Condition {
    enum Kind {
        Up,
        Down, // the connection is closed without a response
        // the response comes after `seconds` of game time, if the game waits that long; the request is carried out at once
        Late,
        Silent,   // no response, until the game's timeout
        Cut,      // the response is truncated
        Nonsense, // the response is invalid
        Fault,    // status 500 with JSON
        Refusal,  // status 200 with the word "error", a record with an `error`, or an empty body
        Slip      // status 500 with the correct response
    } kind = Up;
    double seconds = 0;
};

// All servers that the game talks to, on one port of this machine. Each connection has its own thread, but requests are
// handled one at a time, under the world's lock. Tests may use the state while the game has no pending request.
class World {
public:
    using Script = std::function<Response(const Request&)>;

    explicit World(const Value& saved = {});
    ~World();
    Value saved() const; // the whole state and the port

    std::string url(const std::string& path = {}) const { return server_.url(path); }
    // The game's server settings with the addresses of this world. The world also serves them as the game's remote
    // configuration. Changes to the returned record apply to the world.
    Value servers();
    static std::int64_t now(); // seconds since 1970, by the device's clock

    Value state(const std::string& concern); // empty at first; changes to the record apply to the world
    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(mutex_); }

    void set(Condition condition, const std::string& peer = {}); // empty peer: all peers
    Condition condition(const std::string& peer) const;
    // Replaces the normal response to requests with this name. A call without a script restores the normal response.
    void script(const std::string& name, Script script = {});
    void script(const std::string& name, const Response& response);
    void answer(const std::string& command, const std::string& json) { script(command, Response::toCommand(json)); }

    // All received requests, also the failed ones, except for connectivity probes. `peers` is separated by commas; empty: all.
    std::vector<Request> requests(const std::string& peers = {}) const;
    std::string heard(const std::string& peers = {}) const; // the names of these requests, separated by spaces
    // the last request with this name; an empty Request if there is none
    Request last(const std::string& name) const;
    void forgetRequests();

    std::string serve(const std::string& bytes); // handles one raw HTTP request and returns the raw response
    pid_t fork() { return server_.fork(); }      // for a game in a child process; the world keeps running in the parent

private:
    Response respond(const Route* route, const Request& request);
    Response nonsense();
    double delayOf(const rt::HttpRequest& request) const;

    mutable std::recursive_mutex mutex_;
    Value state_, servers_;
    std::map<std::string, Condition> conditions_; // by peer; "" applies to all peers that are not listed
    std::map<std::string, Script> scripts_;
    std::vector<Request> requests_;
    std::size_t nonsenses_ = 0, faults_ = 0;
    LoopbackServer server_; // must be the last member, because its threads use the members above
};

} // namespace world
