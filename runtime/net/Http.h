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
    std::vector<File> files;       // if there are files, the form is sent as multipart/form-data
    bool multipart = false;        // use multipart/form-data even without files
    std::string body, contentType; // a raw body instead of a form
    std::vector<std::pair<std::string, std::string>> headers;
    double idleTimeout = 30'000; // the request fails after this many milliseconds without any data
    bool allowFile = false;      // allows "file:" URLs; set it only for URLs from the built-in configuration
    bool quiet = false;          // do not log failures; for URLs whose path contains a secret key
    // Never retry the request automatically. For a GET that changes data on the server; other methods are never retried anyway.
    bool once = false;
    std::size_t largest = std::size_t(256) << 20;
};

struct HttpResult {
    bool ok = false;   // a status from 200 to 299
    int status = 0;    // HTTP status; 0: no response; 200 if a file was read
    std::string body;  // set for error statuses too
    std::string error; // reason of the failure; never contains the URL's query
    bool timedOut = false;
    bool unsent = false; // true if no connection was made, so the server has not received the request
};

using RequestId = std::uint64_t;

// Which servers can be reached. With Off, all requests fail, including pending ones; only files can be read. The test driver uses
// Off to simulate a lost network.
enum class Network { Off, Loopback, All }; // Loopback: files and this machine only

// `done` is called exactly once per request, never inside send(). It is not called if the request was cancelled or its owner has
// ended.
class Http {
public:
    using Done = std::function<void(const HttpResult&)>;
    // `total` is 0 if the size is unknown. If a request succeeds, the last call reports that all bytes were received. For a
    // request that is never retried (see HttpRequest::once), there is also a first call with 0 received bytes as soon as the
    // connection is made.
    using Progress = std::function<void(double received, double total)>;

    virtual ~Http() = default;
    virtual RequestId send(HttpRequest request, Owner* owner, Done done, Progress progress = {}) = 0;
    RequestId get(std::string url, Owner* owner, Done done) {
        HttpRequest request;
        request.url = std::move(url);
        return send(std::move(request), owner, std::move(done));
    }
    virtual void cancel(RequestId& id) = 0; // also sets `id` to 0
    virtual bool busy() const = 0;          // true if a request is pending whose owner still exists
    virtual void setNetwork(Network network) = 0;
    void setOnline(bool on) { setNetwork(on ? Network::All : Network::Off); }
};

Http& http();
void endHttp(); // cancels all requests

// For the test driver: `delay` returns how many milliseconds of game time pass until the response to a request is delivered. The
// request itself is sent immediately. If the delay is at least as long as the request's idle timeout, the request times out.
// Timeouts in real time are disabled until you pass an empty function.
void delayAnswers(std::function<double(const HttpRequest&)> delay);

std::string urlEncode(std::string_view text);
std::string urlDecode(std::string_view text);
std::string withoutQuery(std::string_view url); // for log messages
std::string fileUrl(std::string_view path);

// Polls a URL and calls `changed` when it becomes reachable or unreachable. The first result after start() is always reported.
class Reachability : public Owner {
public:
    Reachability(std::string url, double everyMilliseconds, std::function<void(bool reachable)> changed);
    ~Reachability() override;
    Reachability(const Reachability&) = delete;
    void start();                 // polls immediately
    void stop();                  // `changed` is not called any more
    void setUrl(std::string url); // polls the new URL immediately if the monitor is running
    bool running() const;
    bool reachable() const; // whether the last poll succeeded
    void setIdleTimeout(double milliseconds);
    void allowFile(); // see HttpRequest::allowFile

private:
    struct State;
    std::shared_ptr<State> state_;
};

} // namespace rt
