#pragma once

#include "runtime/net/Http.h"
#include "world/LoopbackServer.h"
#include "world/Wire.h"

#include <functional>
#include <map>
#include <mutex>

namespace world {

class World;

// A page or API of a simulated server. A source file registers its pages with `const Routes routes{{...}, ...};`.
struct Route {
    const char* peer; // the name of the server, for example "game" or "vk"
    const char* path; // a path that ends in "/" matches all paths that begin with it
    Response (*answer)(World& world, const Request& request);
    // If set, the route matches only forms with this field.
    const char* field = nullptr;
};
struct Routes {
    Routes(std::initializer_list<Route> routes);
};

// A server with the condition `Up`, `Late`, `Cut` or `Slip` carries out requests. Delays are in game time.
struct Condition {
    enum Kind {
        Up,
        Down,     // the server closes the connection without a response
        Late,     // the response arrives after `seconds` of game time
        Silent,   // the server never responds
        Cut,      // the response is truncated
        Nonsense, // the response is invalid
        Fault,    // the response has the status 500 and contains JSON, but no data
        Refusal,  // the response is the word "error", a record with the member `error`, or empty; its status is 200
        Slip      // the response is correct, but has the status 500
    } kind = Up;
    double seconds = 0;
};

// Simulates all servers. Tests must not use state() while the game waits for a response.
class World {
public:
    using Script = std::function<Response(const Request&)>;

    explicit World(const Value& saved = {});
    ~World();
    Value saved() const; // returns the servers' data and their port; pass this value to the constructor of the next World

    std::string url(const std::string& path = {}) const { return server_.url(path); }
    // Returns a reference to the game's server settings with the simulated servers' addresses.
    Value servers();
    static std::int64_t now(); // seconds since 1970, by the device's clock

    // Returns a reference to the servers' data about a topic such as "orders".
    Value state(const std::string& concern);
    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(mutex_); }

    // Sets the condition of the server `peer`, or of all servers if `peer` is empty.
    void set(Condition condition, const std::string& peer = {});
    Condition condition(const std::string& peer) const;
    // Replaces the normal response to all requests called `name`. To restore the normal response, call the function without
    // `script`.
    void script(const std::string& name, Script script = {});
    void script(const std::string& name, const Response& response);
    void answer(const std::string& command, const std::string& json) { script(command, Response::toCommand(json)); }

    // Returns all requests since forgetRequests(). `peers` selects servers, for example "game,save".
    std::vector<Request> requests(const std::string& peers = {}) const;
    // Returns the names of the requests that requests(peers) returns, separated by spaces.
    std::string heard(const std::string& peers = {}) const;
    // Returns the last request with this name, or an empty Request if there is none.
    Request last(const std::string& name) const;
    void forgetRequests();

    std::string serve(const std::string& bytes); // handles one raw HTTP request and returns the raw response
    // Creates a child process for the game. The servers stay in the parent process.
    pid_t fork() { return server_.fork(); }

private:
    Response respond(const Route* route, const Request& request);
    Response nonsense();
    double delayOf(const rt::HttpRequest& request) const;

    mutable std::recursive_mutex mutex_;
    Value state_, servers_;
    std::map<std::string, Condition> conditions_; // by server name; the entry "" applies to all other servers
    std::map<std::string, Script> scripts_;
    std::vector<Request> requests_;
    std::size_t nonsenses_ = 0, faults_ = 0;
    LoopbackServer server_; // must be the last member: its threads use the members above
};

} // namespace world
