#pragma once

#include "runtime/data/CallbackOwner.h"

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace rt {

struct HttpRequest {
    std::string url;
    std::string method = "GET";
    std::vector<std::pair<std::string, std::string>> form; // names and values; a request with a form is sent as a POST
    struct File {
        std::string field, fileName, type, data;
    };
    std::vector<File> files;       // files to upload together with the form
    bool multipart = false;        // true: always use multipart/form-data; false: only if there are files
    std::string body, contentType; // request body and its MIME type; for requests that have neither a form nor files
    std::vector<std::pair<std::string, std::string>> headers;
    double idleTimeout = 30'000;   // the request fails if no data is sent or received for this many milliseconds
    bool allowFileUrl = false;     // true: the URL may start with "file:"; only for URLs from the built-in configuration
    bool neverLogFailures = false; // true: do not log failures; for URLs whose path contains a secret key
    // true: never retry the request automatically. Set this for a GET that changes data on the server. Requests with other
    // methods are never retried.
    bool neverRetry = false;
    std::size_t maxResponseSize = std::size_t(256) << 20; // bytes; the request fails if the response is larger
};

struct HttpResult {
    bool ok = false;   // true if the whole response was received and `status` is from 200 to 299
    int status = 0;    // HTTP status; 0: there was no response; 200 if a "file:" URL was read
    std::string body;  // the response, even if `status` is an error
    std::string error; // reason of the failure; never contains the URL's query
    bool timedOut = false;
    bool unsent = false; // true if there was no connection to the server, so the server has certainly not received the request
};

using RequestId = std::uint64_t;

// Which servers the game can reach: none, only servers on this machine, or all. "file:" URLs can always be read.
enum class NetworkAccess { Off, Loopback, All };

// Sends HTTP requests. `done` is called once when a request has succeeded or failed, but not if the request was cancelled.
class Http {
public:
    using DoneCallback = std::function<void(const HttpResult&)>;
    // Called while the response arrives. `total` is 0 if the response's size is unknown. For a request that is never retried,
    // this function is also called with `received` = 0 just before the request is sent.
    using ProgressCallback = std::function<void(double received, double total)>;

    virtual ~Http() = default;
    // Always returns before `done` is called, even if the request fails immediately.
    virtual RequestId send(HttpRequest request, CallbackOwner* owner, DoneCallback done, ProgressCallback progress = {}) = 0;
    RequestId get(std::string url, CallbackOwner* owner, DoneCallback done) {
        HttpRequest request;
        request.url = std::move(url);
        return send(std::move(request), owner, std::move(done));
    }
    virtual void cancel(RequestId& id) = 0;             // also sets `id` to 0
    virtual bool hasPendingRequests() const = 0;        // true if a request is pending and its owner is still alive
    virtual void setNetwork(NetworkAccess network) = 0; // NetworkAccess::Off also makes pending requests fail
    void setOnline(bool on) { setNetwork(on ? NetworkAccess::All : NetworkAccess::Off); }
};

Http& http();
void endHttp(); // cancels all requests

// For tests: delays the responses to all following requests. `delay` returns milliseconds of game time. A request times out if
// the delay reaches the request's idle timeout.
void delayResponses(std::function<double(const HttpRequest&)> delay);

std::string urlEncode(std::string_view text);
std::string urlDecode(std::string_view text);
std::string withoutQuery(std::string_view url); // for log messages
std::string fileUrl(std::string_view path);

// Polls a URL and calls `changed` when the URL becomes reachable or unreachable. The first result after start() is always
// reported.
class ReachabilityMonitor : public CallbackOwner {
public:
    ReachabilityMonitor(std::string url, double everyMilliseconds, std::function<void(bool reachable)> changed);
    ~ReachabilityMonitor() override;
    ReachabilityMonitor(const ReachabilityMonitor&) = delete;
    void start();                 // polls the URL immediately, then at regular intervals
    void stop();                  // stops polling; `changed` is not called any more
    void setUrl(std::string url); // if polling was started, polls the new URL immediately
    bool isRunning() const;
    bool isReachable() const; // true if the last poll succeeded
    void setIdleTimeout(double milliseconds);
    void allowFileUrl(); // see HttpRequest::allowFileUrl

private:
    struct State;
    std::shared_ptr<State> state_;
};

} // namespace rt
