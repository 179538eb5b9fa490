#pragma once

#include "runtime/data/Owner.h"

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace rt {

struct HttpRequest {
    std::string url;
    std::string method = "GET";
    std::vector<std::pair<std::string, std::string>> form; // sent as a POST, URL-encoded
    struct File {
        std::string field, fileName, type, data;
    };
    std::vector<File> files;       // then the form goes as multipart/form-data
    bool multipart = false;        // also without files
    std::string body, contentType; // a raw body instead of a form
    std::vector<std::pair<std::string, std::string>> headers;
    double idleTimeout = 30'000; // milliseconds without a byte
    bool allowFile = false;      // "file:" addresses: only for those that the built-in configuration names
    bool quiet = false;          // a failure is not logged: for an address whose path holds a key
    bool once = false;           // a GET that changes something there, so it is never sent again by itself, as no other method is
    std::size_t largest = std::size_t(256) << 20;
};

struct HttpResult {
    bool ok = false;   // a status from 200 to 299
    int status = 0;    // 0: no answer at all; 200 also for a file that was read
    std::string body;  // also of an error status
    std::string error; // why it failed, without the address' query
    bool timedOut = false;
    bool unsent = false; // no connection came about, so nobody has heard the request
};

using RequestId = std::uint64_t;

// What can be reached. The driver takes the network away: then every request but for a file fails, also one in flight.
enum class Network { Off, Loopback, All }; // Loopback: files and this machine only

// Exactly one outcome for a request, never inside the call that starts it; none when it was cancelled or its owner has ended.
class Http {
public:
    using Done = std::function<void(const HttpResult&)>;
    // A total of 0 is unknown. The last report before a good outcome has received all. The first one of a request that is sent
    // once has received nothing: it comes as soon as there is a connection.
    using Progress = std::function<void(double received, double total)>;

    virtual ~Http() = default;
    virtual RequestId send(HttpRequest request, Owner* owner, Done done, Progress progress = {}) = 0;
    RequestId get(std::string url, Owner* owner, Done done) {
        HttpRequest request;
        request.url = std::move(url);
        return send(std::move(request), owner, std::move(done));
    }
    virtual void cancel(RequestId& id) = 0; // and sets it to 0
    virtual bool busy() const = 0;          // an outcome is still to come
    virtual void setNetwork(Network network) = 0;
    void setOnline(bool on) { setNetwork(on ? Network::All : Network::Off); }
};

Http& http();
void endHttp(); // cancels everything

// For the driver: how many milliseconds of game time pass before the answer to a request is heard. The server has it all the
// same; one that takes longer than the request waits has come too late, and real time does not count. Without a function it does.
void delayAnswers(std::function<double(const HttpRequest&)> delay);

std::string urlEncode(std::string_view text);
std::string urlDecode(std::string_view text);
std::string withoutQuery(std::string_view url); // for the log
std::string fileUrl(std::string_view path);

// Polls an address and tells only changes; the first result after a start counts as one.
class Reachability : public Owner {
public:
    Reachability(std::string url, double everyMilliseconds, std::function<void(bool reachable)> changed);
    ~Reachability() override;
    Reachability(const Reachability&) = delete;
    void start();                 // polls at once
    void stop();                  // nothing is told any more
    void setUrl(std::string url); // a running monitor polls it at once
    bool running() const;
    bool reachable() const; // whether the last poll succeeded
    void setIdleTimeout(double milliseconds);
    void allowFile(); // only for an address that the built-in configuration names

private:
    struct State;
    std::shared_ptr<State> state_;
};

} // namespace rt
