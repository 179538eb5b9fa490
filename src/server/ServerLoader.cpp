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
    bool wasCreated = false;       // false if `requestBuilder` has thrown an exception, so that there is nothing to send
    bool isUnsent = true;          // true if the request has certainly not reached the server
    bool hasEnded = false;         // true if the request has failed or was cancelled
    bool isHandlingAnswer = false; // true while `onCompletion` is running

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
        const bool mustCallErrorHandler = mayHaveBeenSent || onCancel == OnCancel::CallErrorHandler;
        if (mustCallErrorHandler)
            fail();
        else
            hasEnded = true;
    }
    // If `requestBuilder` throws, returns a request without an address. Sending this request fails, but does not count as a
    // failure of the server.
    rt::HttpRequest buildRequest() {
        wasCreated = false;
        try {
            const rt::HttpRequest request = requestBuilder();
            wasCreated = true;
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
    loadFirstIfIdle();
}

void ServerLoader::load(const QueuedRequestPtr item) {
    static int requestCount = 0;
    isLoading_ = true;
    item->isUnsent = false;
    item->logName = "request" + std::to_string(++requestCount);
    const rt::HttpRequest request = item->buildRequest();
    Log::i("[ServerLoader] load ::", item->logName, formField(request, "command"), formField(request, "method"));
    const auto onProgress = [item](double receivedBytes, double) {
        // `rt::Http` calls this function with 0 bytes just before it sends the request, and later while the response arrives.
        const bool isAboutToBeSent = receivedBytes == 0;
        if (isAboutToBeSent && item->onSent) item->onSent();
    };
    item->requestId = rt::http().send(
        request, this, [this, item](const rt::HttpResult& result) { finishRequest(item, result); }, onProgress);
}

// Called when the server has answered a request, or when the request has failed.
void ServerLoader::finishRequest(const QueuedRequestPtr& item, const rt::HttpResult& result) {
    if (item->hasEnded) return; // the request was cancelled
    if (!result.ok) Log::w("[ServerLoader] status ::", item->logName, result.status);
    item->isUnsent = result.unsent;
    // Must be set before the handlers append new requests, because the game must try to send these.
    hopelessRequests_ = findHopelessRequests(*item, result.timedOut);
    callHandlersAndContinue(item, result);
}

// Called when a request has ended. If its server has not responded to two requests in a row, returns all requests in the queue
// for this server. They must fail without being sent. Otherwise, the player would have to wait for each of them.
std::vector<const ServerLoader::QueuedRequest*> ServerLoader::findHopelessRequests(const QueuedRequest& ended, bool hasTimedOut) {
    // If the game could not even create the request, this says nothing about the server.
    const bool wasServerContacted = ended.wasCreated;
    if (!wasServerContacted) return {};

    // Count the timeouts. If a request ends in another way, start again from 0.
    int& timeoutsInARow = timeoutCounts_[ended.server];
    timeoutsInARow = hasTimedOut ? timeoutsInARow + 1 : 0;
    const bool isServerDown = timeoutsInARow >= 2;
    if (!isServerDown) return {};

    // Find the requests for this server.
    std::vector<const QueuedRequest*> hopelessRequests;
    for (const QueuedRequestPtr& request : queue_)
        if (request->server == ended.server) hopelessRequests.push_back(request.get());
    return hopelessRequests;
}

// Passes the result of a request to its handlers. Then sends the next request, or the same request again if a handler has asked
// for this.
void ServerLoader::callHandlersAndContinue(const QueuedRequestPtr& item, const rt::HttpResult& result) {
    const bool mustRepeat = callHandlers(*item, result);
    const bool isQueueCancelled = queue_.empty() || queue_.front() != item; // by a handler, for example after a logout
    if (isQueueCancelled) {
        if (mustRepeat) item->fail(); // the request cannot be repeated any more
    } else if (mustRepeat) {
        load(item);
    } else {
        queue_.erase(queue_.begin());
        nextLoad();
    }
}

// Passes the server's answer to the completion handler. If there is no usable answer, calls the error handler. Returns true if
// the completion handler has called `repeatRequest`.
bool ServerLoader::callHandlers(QueuedRequest& item, const rt::HttpResult& result) {
    std::string failure = failureReason(result); // empty if the server has answered
    if (failure.empty()) {
        mustRepeatRequest_ = false; // the completion handler may call `repeatRequest`, which sets this to true
        failure = item.callCompletionHandler(result);
    }
    if (failure.empty()) return mustRepeatRequest_;

    if (item.wasCreated) { // otherwise, the game could not even create the request, and has already logged the reason
        Log::e("[ServerLoader] failed ::", item.logName, failure);
        KontagentApiWrapperMobile::instance().trackError("server_response", result.timedOut ? "timeout" : "error", failure);
    }
    item.fail(); // calls the error handler
    return false;
}

// Called when a request has ended. Sends the next request in the queue.
void ServerLoader::nextLoad() {
    isLoading_ = false;
    if (NetworkChecker::isOnline()) {
        const auto hasServerStoppedResponding = [this](const QueuedRequestPtr& request) {
            return std::ranges::count(hopelessRequests_, request.get()) > 0;
        };
        failRequestsIf(hasServerStoppedResponding); // the player must not wait for more timeouts
        loadFirstIfIdle();                          // sends the next request
    } else {
        // For example, a purchase must fail now, because the player is waiting for it. All other requests stay in the queue, and
        // `enqueue` sends them later.
        failRequestsIf([](const QueuedRequestPtr& request) { return request->onCancel == OnCancel::CallErrorHandler; });
    }
}

void ServerLoader::loadFirstIfIdle() {
    if (!isLoading_ && !queue_.empty()) load(queue_.front());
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

// Cancels all requests, for example because the connection is lost or the player switches to another account.
void ServerLoader::cancelCurrentLoad() {
    if (queue_.empty() && failedRequests_.empty()) return;
    // The error handlers may add new requests. While `isLoading_` is true, new requests are not sent, and the loop below cancels
    // them too.
    isLoading_ = true;
    callErrorHandlers(); // for requests that have already failed, because the caller may load another player's data next
    for (std::size_t i = 0; i < queue_.size(); ++i) {
        const QueuedRequestPtr item = queue_[i];
        const bool mayHaveBeenSent = i == 0; // the other requests are still waiting for the first one
        item->cancel(mayHaveBeenSent);
    }
    queue_.clear();
    isLoading_ = false;
    unblockScreen();
}

} // namespace hollyfen
