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
    // If `requiredField` is set, the route matches only requests whose form data contains this field. Two servers can then use
    // the same path.
    const char* requiredField = nullptr;
};
struct Routes {
    Routes(std::initializer_list<Route> routes);
};

// The condition of a simulated server. Delays are measured in game time, so a busy computer causes no timeouts.
struct Condition {
    enum Kind {
        Up,              // the server works normally
        Down,            // the server ignores the request and closes the connection
        Late,            // the server carries out the request, but the response arrives after `seconds` of game time
        Silent,          // the server ignores the request and never responds, so the request ends with a timeout
        Truncated,       // the server carries out the request, but the response is truncated
        InvalidResponse, // the server ignores the request and sends an invalid response
        ServerError,     // the server ignores the request and sends the status 500 and valid JSON without the requested values
        Refusal,         // the server ignores the request and sends an empty text, "error", or a record with the member `error`
        WrongStatus      // the server carries out the request and responds correctly, but with the status 500
    } kind = Up;
    double seconds = 0;
};

// Simulates all servers of the game on one port. The servers have their own threads, so tests must not use serverData() while the
// game waits for a response.
class World {
public:
    using Script = std::function<Response(const Request&)>;

    explicit World(const Value& saved = {});
    ~World();
    Value savedData() const; // returns the servers' data and their port; pass this value to the constructor of the next World

    std::string url(const std::string& path = {}) const { return server_.url(path); }
    // Returns the game's server settings, with the addresses of the simulated servers. Changes to the returned record change the
    // settings.
    Value serverSettings();
    static std::int64_t now(); // seconds since 1970, by the device's clock

    // Returns the simulated servers' data about one topic, such as "orders". For a new topic, creates an empty record. Changes to
    // the returned record change the data.
    Value serverData(const std::string& concern);
    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(mutex_); }

    // Makes the server `peer` work normally, respond late or fail, as described at `Condition`. If `peer` is empty, changes all
    // servers.
    void setServerCondition(Condition condition, const std::string& peer = {});
    Condition serverCondition(const std::string& peer) const;
    // Replaces the normal response to all requests called `name`. To restore the normal response, call the function without
    // `script`.
    void setResponse(const std::string& name, Script script = {});
    void setResponse(const std::string& name, const Response& response);
    void setCommandAnswer(const std::string& command, const std::string& json) {
        setResponse(command, Response::commandAnswer(json));
    }

    // Returns all requests since the last call of forgetRequests(), except for checks of the internet connection. `peers` selects
    // servers by their names, separated by commas.
    std::vector<Request> requests(const std::string& peers = {}) const;
    // Returns the names of the requests that requests(peers) returns, separated by spaces.
    std::string requestNames(const std::string& peers = {}) const;
    // Returns the last request with this name, or an empty Request if there is none.
    Request lastRequest(const std::string& name) const;
    void forgetRequests();

    std::string serve(const std::string& requestBytes); // handles one raw HTTP request and returns the raw response
    // Creates a child process in which a test can run the game. The simulated servers stay in the parent process and respond to
    // the game from there.
    pid_t fork() { return server_.fork(); }

private:
    Response respond(const Route* route, const Request& request);
    Response createInvalidResponse();
    double delayOf(const rt::HttpRequest& request) const; // milliseconds of game time until the game receives the response

    mutable std::recursive_mutex mutex_;
    Value serverData_, serverSettings_;
    std::map<std::string, Condition> conditions_; // by server name; the entry "" applies to all other servers
    std::map<std::string, Script> scripts_;
    std::vector<Request> requests_;
    std::size_t invalidResponseCount_ = 0, errorCount_ = 0;
    LoopbackServer server_; // must be the last member, because its threads use the members above
};

} // namespace world
