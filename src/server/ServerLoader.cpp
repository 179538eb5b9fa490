#include "server/ServerLoader.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "server/NetworkChecker.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>
#include <string_view>

namespace hollyfen {
namespace {

constexpr double idleTimeout = 7600; // milliseconds
constexpr int connectionErrorStatus = 0, firstErrorStatus = 400, badGatewayStatus = 502;
constexpr std::string_view errorMark = "ОШИБКА"; // this word ("error") marks the servers' error pages

// Returns why the request has failed. Empty: the server has answered, possibly with an error status.
std::string failureReason(const rt::HttpResult& result) {
    const bool isStatusGood = result.status >= 200 && result.status < 300;
    const bool isTruncated = isStatusGood && !result.ok; // the connection was lost during the answer
    if (result.status == connectionErrorStatus || result.status == badGatewayStatus || isTruncated) return result.error;
    if (result.body.empty()) return "an empty answer";
    if (result.body.find(errorMark) != std::string::npos) return "an error page";
    return {};
}

std::string formField(const rt::HttpRequest& request, std::string_view name) {
    const auto field = std::ranges::find(request.form, name, [](const auto& each) { return std::string_view(each.first); });
    return field == request.form.end() ? std::string() : field->second;
}

// The game may have blocked the screen until the end of a request, for example of a purchase.
void unblockScreen() {
    if (LevelLoadingPanel::superImmortal) LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    if (Root3d::instance) Root3d::instance->setTouchable(true);
}

} // namespace

struct ServerLoader::QueuedRequest {
    std::string server;
    RequestBuilder requestBuilder;
    CompletionHandler onCompletion;
    ErrorHandler onError;
    OnCancel onCancel;
    std::function<void()> onSent;
    std::string logName;
    rt::RequestId requestId = 0;
    bool wasRequestBuilt = false;  // false if `requestBuilder` has thrown an exception, so that there is nothing to send
    bool isUnsent = true;          // true if the request has certainly not reached the server
    bool hasEnded = false;         // true if the request has failed or was cancelled
    bool isHandlingAnswer = false; // true while `onCompletion` is running
    bool willBeSkipped = false;    // true if the server has stopped responding, so that the request must fail without being sent

    // True for example for a purchase: the game must always learn how it has ended.
    bool isImportant() const { return onCancel == OnCancel::CallErrorHandler; }
    // Called just before the request is sent, with 0 as `receivedBytes`. Called again while the answer arrives.
    void onProgress(double receivedBytes) const {
        const bool isAboutToBeSent = receivedBytes == 0;
        if (isAboutToBeSent && onSent) onSent();
    }
    // Calls the error handler. Does nothing if the request has already ended, or if `onCompletion` is running and cancels all
    // requests.
    void fail() {
        if (hasEnded || isHandlingAnswer) return;
        hasEnded = true;
        if (!onError) return;
        getInstance().isRequestUnsent_ = isUnsent;
        rt::runGuarded("error handler of a server request", onError);
    }
    // Ends the request because the whole queue is cancelled.
    void cancel(bool mayHaveBeenSent) {
        rt::http().cancel(requestId);
        // The server may already have carried out the request, for example a purchase. The game must then always learn that the
        // answer is missing.
        const bool mustCallErrorHandler = mayHaveBeenSent || isImportant();
        if (mustCallErrorHandler)
            fail();
        else
            hasEnded = true;
    }
    // If `requestBuilder` throws, returns a request without an address. Sending this request fails, but does not count as a
    // failure of the server.
    rt::HttpRequest buildRequest() {
        wasRequestBuilt = false;
        try {
            const rt::HttpRequest request = requestBuilder();
            wasRequestBuilt = true;
            return request;
        } catch (const std::exception& fault) {
            Log::w("[ServerLoader] not sent ::", logName, fault);
            return {};
        }
    }
    // Calls the completion handler. If the handler throws, returns the error message, otherwise an empty text.
    std::string callCompletionHandler(const rt::HttpResult& result) {
        if (!onCompletion) return {};
        std::string error;
        isHandlingAnswer = true;
        try {
            onCompletion(result.body, result.status);
        } catch (const std::exception& fault) {
            error = fault.what();
        }
        isHandlingAnswer = false;
        return error;
    }
};

ServerLoader& ServerLoader::getInstance() {
    static ServerLoader loader;
    return loader;
}

rt::Value ServerLoader::checkedAnswer(const rt::Value& answer, int status) {
    if (status < firstErrorStatus) return answer;
    if (!answer["error"].exists())
        throw std::runtime_error("a failed request without an error message, status " + std::to_string(status));
    return rt::Value::record({{"error", answer["error"]}});
}

rt::HttpRequest ServerLoader::createRequest(const std::string& url, FormFields fields) {
    rt::HttpRequest request;
    request.url = url;
    request.method = "POST";
    request.form = std::move(fields);
    request.idleTimeout = idleTimeout;
    return request;
}

void ServerLoader::enqueue(rt::HttpRequest request, CompletionHandler completion, ErrorHandler error, OnCancel onCancel) {
    const std::string server = request.url;
    enqueue(
        server, [request = std::move(request)] { return request; }, std::move(completion), std::move(error), onCancel);
}

void ServerLoader::enqueue(std::string server, RequestBuilder builder, CompletionHandler completion, ErrorHandler error,
                           OnCancel onCancel, std::function<void()> onSent) {
    queue_.push_back(std::make_shared<QueuedRequest>(QueuedRequest{std::move(server), std::move(builder), std::move(completion),
                                                                   std::move(error), onCancel, std::move(onSent)}));
    sendNextRequest();
}

// Sends a request to the server. The requests wait in a queue, and only the first one is sent. When it has ended, finishRequest()
// is called.
void ServerLoader::load(const QueuedRequestPtr item) {
    static int requestCount = 0; // only for the log

    isBusy_ = true;         // from now on, all other requests must wait
    item->isUnsent = false; // from now on, the server may receive this request

    // Create the request, and write it to the log.
    item->logName = "request" + std::to_string(++requestCount);
    const rt::HttpRequest request = item->buildRequest(); // empty if this fails; sending it then fails, too
    Log::i("[ServerLoader] load ::", item->logName, formField(request, "command"), formField(request, "method"));

    // Send the request.
    const auto onEnded = [this, item](const rt::HttpResult& result) { finishRequest(item, result); };
    const auto onProgress = [item](double receivedBytes, double) { item->onProgress(receivedBytes); };
    item->requestId = rt::http().send(request, this, onEnded, onProgress);
}

// Called when the server has answered a request, or when the request has failed.
void ServerLoader::finishRequest(const QueuedRequestPtr& item, const rt::HttpResult& result) {
    if (item->hasEnded) return; // the request was cancelled
    if (!result.ok) Log::w("[ServerLoader] status ::", item->logName, result.status);
    item->isUnsent = result.unsent;
    markRequestsToSkip(*item, result.timedOut); // before the handlers append new requests, which the game must try to send
    callHandlersAndSendNext(item, result);
}

// Called when a request has ended. If its server has not responded to two requests in a row, all waiting requests to this server
// will fail without being sent, so that the player does not have to wait for each of them.
void ServerLoader::markRequestsToSkip(const QueuedRequest& ended, bool hasTimedOut) {
    const bool isServerDown = countTimeouts(ended, hasTimedOut) >= 2;
    for (const QueuedRequestPtr& request : queue_) request->willBeSkipped = isServerDown && request->server == ended.server;
}

// Called when a request has ended. Returns how many requests in a row have timed out at its server.
int ServerLoader::countTimeouts(const QueuedRequest& ended, bool hasTimedOut) {
    if (!ended.wasRequestBuilt) return 0; // the game has sent nothing, so this says nothing about the server
    int& timeoutsInARow = timeoutCounts_[ended.server];
    timeoutsInARow = hasTimedOut ? timeoutsInARow + 1 : 0;
    return timeoutsInARow;
}

// Called when a request has ended. Passes the result to the request's handlers, which are the functions that wait for the answer.
// Then sends the next request in the queue. A handler can also ask for a follow-up request, which is sent first.
void ServerLoader::callHandlersAndSendNext(const QueuedRequestPtr& item, const rt::HttpResult& result) {
    const bool hasFollowUp = callHandlers(*item, result); // true if a handler has asked for a follow-up request

    // A handler may have cancelled the whole queue, for example after a logout. The request is then no longer the first one in
    // the queue.
    const bool isQueueCancelled = queue_.empty() || queue_.front() != item;
    if (isQueueCancelled) {
        if (hasFollowUp) item->fail(); // the follow-up request cannot be sent, so call the error handler
    } else if (hasFollowUp) {
        load(item); // creates the follow-up request and sends it
    } else {
        queue_.erase(queue_.begin()); // removes the request that has ended
        nextLoad();
    }
}

// Called when a request has ended. A request has two handlers: the completion handler gets the server's answer, and the error
// handler is called if there is no usable answer. Returns true if the completion handler has asked for a follow-up request.
bool ServerLoader::callHandlers(QueuedRequest& item, const rt::HttpResult& result) {
    // If the server has answered, call the completion handler. The handler can also fail, for example because the answer is
    // damaged.
    std::string failure = failureReason(result); // empty if the server has answered
    if (failure.empty()) {
        mustSendFollowUpRequest_ = false;             // the handler can change this by calling `sendFollowUpRequest`
        failure = item.callCompletionHandler(result); // empty if the handler has not failed
    }
    if (failure.empty()) return mustSendFollowUpRequest_;

    // The request has failed, so log the reason. If the game could not even create the request, the reason is already in the log.
    if (item.wasRequestBuilt) {
        Log::e("[ServerLoader] failed ::", item.logName, failure);
        KontagentApiWrapperMobile::instance().trackError("server_response", result.timedOut ? "timeout" : "error", failure);
    }

    // Call the error handler.
    item.fail();
    return false;
}

// The game sends its requests one after the other. Called when a request has ended and was removed from the queue. Sends the next
// one.
void ServerLoader::nextLoad() {
    isBusy_ = false; // no request is running now
    if (NetworkChecker::isOnline()) {
        // If a server has stopped responding, the player must not wait for each request to this server. Let them all fail now.
        failRequestsIf([](const QueuedRequestPtr& request) { return request->willBeSkipped; });
        sendNextRequest();
    } else {
        // Without a connection, send nothing. The player may be waiting for an important request, for example a purchase, so let
        // these requests fail now. The others stay in the queue, and `enqueue` sends them later.
        failRequestsIf([](const QueuedRequestPtr& request) { return request->isImportant(); });
    }
}

void ServerLoader::sendNextRequest() {
    if (!isBusy_ && !queue_.empty()) load(queue_.front());
}

// Removes all these requests from the queue before it calls their error handlers, because a handler may cancel the whole queue.
void ServerLoader::failRequestsIf(const std::function<bool(const QueuedRequestPtr&)>& mustFail) {
    std::ranges::copy_if(queue_, std::back_inserter(failedRequests_), mustFail);
    std::erase_if(queue_, mustFail);
    callErrorHandlers();
}

void ServerLoader::callErrorHandlers() {
    while (!failedRequests_.empty()) {
        const QueuedRequestPtr item = std::move(failedRequests_.front());
        failedRequests_.pop_front();
        item->fail();
    }
}

// Cancels all requests. Called when the internet connection is lost, or when the player switches to another account.
void ServerLoader::cancelCurrentLoad() {
    if (queue_.empty() && failedRequests_.empty()) return; // there is nothing to cancel

    isBusy_ = true; // send nothing until the end of this function

    // Some requests may have failed and left the queue, but their error handlers were not called yet. Call them now, because the
    // game may load another player's data next.
    callErrorHandlers();

    // Cancel the queue. An error handler may add new requests to it during this loop, which are then cancelled, too.
    for (std::size_t i = 0; i < queue_.size(); ++i) {
        const QueuedRequestPtr item = queue_[i];
        const bool mayHaveBeenSent = i == 0; // all other requests were waiting for the first one
        item->cancel(mayHaveBeenSent);       // calls the error handler if the game must know that there will be no answer
    }
    queue_.clear();
    isBusy_ = false;

    unblockScreen(); // the player may have been waiting for one of the requests
}

} // namespace hollyfen
