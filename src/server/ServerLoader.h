#pragma once

#include "runtime/data/CallbackOwner.h"
#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace hollyfen {

// Sends all requests to the game's servers, one after the other. Failed requests are never repeated.
//
// If there is no internet connection, the queue stops. Waiting requests with `OnCancel::CallErrorHandler` then fail immediately.
// The other requests stay in the queue, which continues at the next call of `enqueue`.
//
// If a server does not respond to two requests in a row, all waiting requests to this server fail. Otherwise the player would
// have to wait for each timeout.
class ServerLoader : public rt::CallbackOwner {
public:
    using FormFields = std::vector<std::pair<std::string, std::string>>;
    using CompletionHandler =
        std::function<void(const std::string& body, int status)>; // if the function throws, the request fails
    using ErrorHandler = std::function<void()>;
    // Called just before the request is sent. If the function throws, the request fails.
    using RequestBuilder = std::function<rt::HttpRequest()>;
    // What happens to a waiting request when the queue is cancelled.
    enum class OnCancel { RemoveSilently, CallErrorHandler };

    static ServerLoader& getInstance();

    // Returns the answer. If the HTTP status is 400 or above, returns only the member `error`. Throws an exception if this member
    // is missing.
    static rt::Value checkedAnswer(const rt::Value& answer, int status);

    static rt::HttpRequest createRequest(const std::string& url, FormFields fields);
    void enqueue(rt::HttpRequest request, CompletionHandler completion = {}, ErrorHandler error = {},
                 OnCancel onCancel = OnCancel::RemoveSilently);
    // `server` is the address to which the request will be sent. `onSent` is called as soon as the connection for the request is
    // open.
    void enqueue(std::string server, RequestBuilder builder, CompletionHandler completion, ErrorHandler error, OnCancel onCancel,
                 std::function<void()> onSent = {});
    // Must be called only by an error handler. Returns true if the failed request has certainly not reached the server.
    bool isRequestUnsent() const { return isRequestUnsent_; }
    // Must be called only by a completion handler. The function that has created the request is then called again, and the new
    // request is sent before all waiting requests.
    void sendFollowUpRequest() { mustSendFollowUpRequest_ = true; }
    // Cancels all requests, for example when the connection is lost or the player switches to another social network. The request
    // that is being sent fails.
    void cancelCurrentLoad();

private:
    struct QueuedRequest;
    using QueuedRequestPtr = std::shared_ptr<QueuedRequest>;

    // `item` is passed by value, because a reference to an element of `queue_` becomes invalid if the request's `RequestBuilder`
    // function appends new requests.
    void load(QueuedRequestPtr item);
    void sendNextRequest(); // sends the first request in the queue if no request is running
    void finishRequest(const QueuedRequestPtr& item, const rt::HttpResult& result);
    void markRequestsToSkip(const QueuedRequest& ended, bool hasTimedOut);
    int countTimeouts(const QueuedRequest& ended, bool hasTimedOut);
    void callHandlersAndSendNext(const QueuedRequestPtr& item, const rt::HttpResult& result);
    bool callHandlers(QueuedRequest& item, const rt::HttpResult& result);
    void nextLoad();
    // Removes the requests for which `mustFail` returns true, and calls their error handlers.
    void failRequestsIf(const std::function<bool(const QueuedRequestPtr&)>& mustFail);
    void callErrorHandlers(); // calls the error handlers of `failedRequests_`

    std::vector<QueuedRequestPtr> queue_;         // all requests in the queue; the first one is being sent
    std::deque<QueuedRequestPtr> failedRequests_; // failed requests whose error handlers have not been called yet
    bool isBusy_ = false; // true while a request is running, or while all requests are cancelled; nothing else is sent then
    bool isRequestUnsent_ = false, mustSendFollowUpRequest_ = false;
    std::map<std::string, int> timeoutCounts_; // key: server; value: number of timeouts in a row
};

} // namespace hollyfen
