#include "runtime/net/Http.h"

#include "runtime/anim/Time.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Log.h"
#include "runtime/data/Mailbox.h"
#include "runtime/net/Transfers.h"

#include <algorithm>
#include <limits>
#include <map>

namespace rt {

namespace {

RequestId lastId = 0; // ids are never reused, so that the game can ignore late results of a cancelled request
std::function<double(const HttpRequest&)> responseDelay;

class HttpClient : public Http {
public:
    RequestId send(HttpRequest request, CallbackOwner* owner, DoneCallback done, ProgressCallback progress) override {
        const RequestId id = ++lastId;
        PendingRequest pending{.owner = weakRefOf(owner),
                               .urlForLog = request.neverLogFailures ? "" : withoutQuery(request.url),
                               .doneCallback = std::move(done),
                               .progressCallback = std::move(progress),
                               .hasFileUrl = request.url.starts_with("file:")};
        if (responseDelay) { // only in tests; see delayResponses()
            const double delay = responseDelay(request);
            pending.willTimeOut = delay >= request.idleTimeout;
            pending.deliveryTime = gameMilliseconds() + std::min(delay, request.idleTimeout);
            request.idleTimeout = std::numeric_limits<double>::infinity();
        }
        const bool isReachable = network_ != NetworkAccess::Off || pending.hasFileUrl;
        pendingRequests_.emplace(id, std::move(pending));
        const bool loopbackOnly = network_ != NetworkAccess::All;
        if (isReachable)
            transfers_.start(id, std::move(request), loopbackOnly);
        else
            postNetworkError(id, {.error = "no network", .unsent = true});
        return id;
    }

    void cancel(RequestId& id) override {
        if (pendingRequests_.erase(id) > 0) transfers_.cancel(id);
        id = 0;
    }

    bool hasPendingRequests() const override {
        return std::any_of(pendingRequests_.begin(), pendingRequests_.end(),
                           [](const auto& entry) { return entry.second.owner.isAlive(); });
    }

    void setNetwork(NetworkAccess network) override {
        if (network == network_) return;
        network_ = network;
        if (network != NetworkAccess::Off) return;
        for (const auto& [id, request] : pendingRequests_) {
            if (request.hasFileUrl) continue;
            transfers_.cancel(id);
            postNetworkError(id, {.error = "no network"}); // the server may have received the request, so `unsent` is false
        }
    }

    void reportProgress(RequestId id, double received, double total) {
        const auto request = pendingRequests_.find(id);
        if (request == pendingRequests_.end() || !request->second.owner || !request->second.progressCallback) return;
        const ProgressCallback progress = request->second.progressCallback; // a copy: the callback may cancel the request
        runGuarded("request progress", [&] { progress(received, total); });
    }

    // Reports the result of a request, or waits first if a test has delayed the response.
    void deliverWhenDue(RequestId id, const HttpResult& result) {
        const auto request = pendingRequests_.find(id);
        const double delay = request == pendingRequests_.end() ? 0 : request->second.deliveryTime - gameMilliseconds();
        if (delay <= 0) {
            reportResult(id, result);
            return;
        }
        const HttpResult delayedResult =
            request->second.willTimeOut ? HttpResult{.error = "timeout: no data received", .timedOut = true} : result;
        timers().afterMilliseconds(delay, permanentCallbackOwner(), [id, delayedResult] { deliverResult(id, delayedResult); });
    }

    void reportResult(RequestId id, const HttpResult& result) {
        const double size = double(result.body.size());
        if (result.ok) reportProgress(id, size, size);
        const auto entry = pendingRequests_.extract(id);
        if (entry.empty()) return; // the request was cancelled
        const PendingRequest& request = entry.mapped();
        if (!request.owner) return;
        if (!result.ok && !request.urlForLog.empty()) log::info("{}: {}", request.urlForLog, result.error);
        if (request.doneCallback) request.doneCallback(result);
    }

private:
    struct PendingRequest {
        OwnerRef owner;
        std::string urlForLog; // for the log, without the query; empty: do not log failures
        DoneCallback doneCallback;
        ProgressCallback progressCallback;
        bool hasFileUrl = false; // true if the URL starts with "file:", so that the request needs no network
        // For tests, see delayResponses(). `deliveryTime` is the earliest game time, in milliseconds, at which the result may be
        // delivered.
        double deliveryTime = 0;
        bool willTimeOut = false;
    };

    static void postNetworkError(RequestId id, const HttpResult& result) {
        mailbox::post([id, result] { deliverResult(id, result); });
    }
    static void onProgress(RequestId id, double received, double total);
    static void onResultArrived(RequestId id, const HttpResult& result);
    static void deliverResult(RequestId id, const HttpResult& result);

    std::map<RequestId, PendingRequest> pendingRequests_;
    NetworkAccess network_ = NetworkAccess::All;
    Transfers transfers_{{&onProgress, &onResultArrived}};
};

std::unique_ptr<HttpClient>& instance() {
    static std::unique_ptr<HttpClient> requests;
    return requests;
}

void HttpClient::onProgress(RequestId id, double received, double total) {
    if (instance()) instance()->reportProgress(id, received, total);
}

void HttpClient::onResultArrived(RequestId id, const HttpResult& result) {
    if (instance()) instance()->deliverWhenDue(id, result);
}

void HttpClient::deliverResult(RequestId id, const HttpResult& result) {
    if (instance()) instance()->reportResult(id, result);
}

} // namespace

Http& http() {
    if (!instance()) instance() = std::make_unique<HttpClient>();
    return *instance();
}

void endHttp() { instance().reset(); }

void delayResponses(std::function<double(const HttpRequest&)> delay) { responseDelay = std::move(delay); }

} // namespace rt
