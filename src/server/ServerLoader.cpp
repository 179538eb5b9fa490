#include "server/ServerLoader.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "server/NetworkChecker.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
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
    bool isBuilt = false;  // false if `requestBuilder` has thrown an exception, so that there is nothing to send
    bool isUnsent = true;  // true if the request has certainly not reached the server
    bool hasEnded = false; // true if the request has failed or was cancelled

    // Calls the error handler. Does nothing if the request has already ended.
    void fail() {
        if (std::exchange(hasEnded, true) || !onError) return;
        getInstance().isRequestUnsent_ = isUnsent;
        rt::runGuarded("error handler of a server request", onError);
    }
    // If `requestBuilder` throws, returns a request without an address. Sending this request fails, but does not count as a
    // failure of the server.
    rt::HttpRequest buildRequest() {
        isBuilt = false;
        try {
            const rt::HttpRequest request = requestBuilder();
            isBuilt = true;
            return request;
        } catch (const std::exception& fault) {
            Log::w("[ServerLoader] not sent ::", logName, fault);
            return {};
        }
    }
    // Calls the completion handler. If the handler throws, returns the error message, otherwise an empty text.
    std::string callCompletionHandler(const rt::HttpResult& result) {
        if (!onCompletion) return {};
        try {
            onCompletion(result.body, result.status);
            return {};
        } catch (const std::exception& fault) {
            return fault.what();
        }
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

// Called when the server has answered or the request has failed.
void ServerLoader::finishRequest(const QueuedRequestPtr& item, const rt::HttpResult& result) {
    if (item->hasEnded) return; // the request was cancelled
    if (!result.ok) Log::w("[ServerLoader] status ::", item->logName, result.status);
    item->isUnsent = result.unsent;
    if (item->isBuilt) timeoutCounts_[item->server] = result.timedOut ? timeoutCounts_[item->server] + 1 : 0;
    // Count the waiting requests now, because the handlers below may append new requests.
    const std::size_t waitingCount = queue_.size() - 1;
    const auto isStillInQueue = [&] { return !queue_.empty() && queue_.front() == item; }; // false if a handler cancels the queue

    const Outcome outcome = handleResult(*item, result);
    if (outcome == Outcome::MustRepeat && isStillInQueue()) return load(item);
    if (outcome != Outcome::Succeeded) item->fail();
    if (!isStillInQueue()) return;
    queue_.erase(queue_.begin());
    // `nextLoad` sends the next request. But if the server has stopped responding, it first lets the waiting requests fail. This
    // is not necessary if the finished request could not be created, because the game has then not contacted the server.
    const std::size_t requestsThatCanFail = item->isBuilt ? waitingCount : 0;
    nextLoad(item->server, requestsThatCanFail);
}

// Passes the server's response to the completion handler, unless the request has failed.
ServerLoader::Outcome ServerLoader::handleResult(QueuedRequest& item, const rt::HttpResult& result) {
    std::string failure = failureReason(result);
    if (failure.empty()) {
        mustRepeatRequest_ = false; // the completion handler can call `repeatRequest`, which sets this to true
        // While the completion handler is running, the request counts as ended. So if this handler cancels the queue, the error
        // handler is not called.
        item.hasEnded = true;
        failure = item.callCompletionHandler(result);
        item.hasEnded = false;
    }
    if (failure.empty()) return mustRepeatRequest_ ? Outcome::MustRepeat : Outcome::Succeeded;

    if (item.isBuilt) { // otherwise `buildRequest` has already logged the error
        Log::e("[ServerLoader] failed ::", item.logName, failure);
        KontagentApiWrapperMobile::instance().trackError("server_response", result.timedOut ? "timeout" : "error", failure);
    }
    return Outcome::Failed;
}

// Called when a request to `server` has ended. Sends the next request in the queue. If there is no connection, or if the server
// has stopped responding, some of the waiting requests fail first. `waitingCount`: the number of requests that were already
// waiting when the request ended. Newer requests do not fail, because the server may respond again.
void ServerLoader::nextLoad(const std::string server, std::size_t waitingCount) {
    isLoading_ = false;
    if (!NetworkChecker::isOnline()) // the requests that do not fail stay in the queue until the next call of `enqueue`
        return failMatchingRequests(queue_.size(),
                                    [](const QueuedRequest& each) { return each.onCancel == OnCancel::CallErrorHandler; });
    const bool hasServerStoppedResponding = timeoutCounts_[server] >= 2;
    if (hasServerStoppedResponding)
        failMatchingRequests(waitingCount, [&server](const QueuedRequest& each) { return each.server == server; });
    loadFirstIfIdle();
}

void ServerLoader::loadFirstIfIdle() {
    if (!isLoading_ && !queue_.empty()) load(queue_.front());
}

void ServerLoader::failMatchingRequests(std::size_t count, const std::function<bool(const QueuedRequest&)>& mustFail) {
    std::vector<QueuedRequestPtr> remaining;
    for (std::size_t i = 0; i < queue_.size(); ++i) {
        if (i < count && mustFail(*queue_[i]))
            cancelledRequests_.push_back(queue_[i]);
        else
            remaining.push_back(queue_[i]);
    }
    queue_ = std::move(remaining);
    failCancelledRequests();
}

// Removes each request before its error handler is called, because the handler may cancel the queue.
void ServerLoader::failCancelledRequests() {
    while (!cancelledRequests_.empty()) {
        const QueuedRequestPtr item = std::move(cancelledRequests_.front());
        cancelledRequests_.pop_front();
        item->fail();
    }
}

void ServerLoader::cancelCurrentLoad() {
    if (queue_.empty() && cancelledRequests_.empty()) return;
    // The error handlers may append new requests. While `isLoading_` is true, these requests are only added to `queue_` and not
    // sent, so the loop below cancels them too.
    isLoading_ = true;
    // Some requests may already have been removed from `queue_`, but their error handlers were not called yet. Call them now,
    // because the caller may open another player's save next.
    failCancelledRequests();
    for (std::size_t i = 0; i < queue_.size(); ++i) { // the queue may grow during the loop
        const QueuedRequestPtr item = queue_[i];
        rt::http().cancel(item->requestId);
        const bool isBeingSent = i == 0; // the server may receive this request, so its error handler must always be called
        if (isBeingSent || item->onCancel == OnCancel::CallErrorHandler)
            item->fail();
        else
            item->hasEnded = true;
    }
    queue_.clear();
    isLoading_ = false;
    // The game may have locked the screen until one of the cancelled requests ends. So unlock the screen, and hide the spinner
    // that does not disappear by itself.
    if (LevelLoadingPanel::superImmortal) LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    if (Root3d::instance) Root3d::instance->setTouchable(true);
}

} // namespace hollyfen
