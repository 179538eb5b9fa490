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
    RequestId send(HttpRequest request, Owner* owner, DoneCallback done, ProgressCallback progress) override {
        const RequestId id = ++lastId;
        const bool isFile = request.url.starts_with("file:");
        PendingRequest call{refOf(owner), request.neverLogFailures ? "" : withoutQuery(request.url), std::move(done),
                            std::move(progress), isFile};
        if (responseDelay) {
            const double delay = responseDelay(request);
            call.willTimeOut = delay >= request.idleTimeout;
            call.deliveryTime = gameMilliseconds() + std::min(delay, request.idleTimeout);
            request.idleTimeout = std::numeric_limits<double>::infinity();
        }
        pendingRequests_.emplace(id, std::move(call));
        if (network_ == Network::Off && !isFile)
            fail(id, true);
        else
            transfers_.start(id, std::move(request), network_ != Network::All);
        return id;
    }

    void cancel(RequestId& id) override {
        if (pendingRequests_.erase(id) > 0) transfers_.cancel(id);
        id = 0;
    }

    bool hasPendingRequests() const override {
        return std::any_of(pendingRequests_.begin(), pendingRequests_.end(),
                           [](const auto& call) { return call.second.owner.isAlive(); });
    }

    void setNetwork(Network network) override {
        if (network == network_) return;
        network_ = network;
        if (network != Network::Off) return;
        for (const auto& [id, call] : pendingRequests_) {
            if (call.isFile) continue;
            transfers_.cancel(id);
            fail(id, false);
        }
    }

    void reportProgress(RequestId id, double received, double total) {
        const auto call = pendingRequests_.find(id);
        if (call == pendingRequests_.end() || !call->second.owner || !call->second.progressCallback) return;
        const ProgressCallback progress = call->second.progressCallback; // a copy, because the callback may cancel the request
        runGuarded("request progress", [&] { progress(received, total); });
    }

    void deliverWhenDue(RequestId id, const HttpResult& result) {
        const auto call = pendingRequests_.find(id);
        const double wait = call == pendingRequests_.end() ? 0 : call->second.deliveryTime - gameMilliseconds();
        if (wait <= 0) return reportResult(id, result);
        const HttpResult heard =
            call->second.willTimeOut ? HttpResult{.error = "timeout: no data received", .timedOut = true} : result;
        timers().afterMilliseconds(wait, permanentOwner(), [id, heard] { onResultDue(id, heard); });
    }

    void reportResult(RequestId id, const HttpResult& result) {
        if (result.ok) reportProgress(id, double(result.body.size()), double(result.body.size()));
        const auto call = pendingRequests_.extract(id);
        if (call.empty() || !call.mapped().owner) return;
        if (!result.ok && !call.mapped().urlForLog.empty()) log::info("{}: {}", call.mapped().urlForLog, result.error);
        if (call.mapped().doneCallback) call.mapped().doneCallback(result);
    }

private:
    struct PendingRequest {
        OwnerRef owner;
        std::string urlForLog; // for the log, without the query; empty: do not log failures
        DoneCallback doneCallback;
        ProgressCallback progressCallback;
        bool isFile = false, willTimeOut = false;
        double deliveryTime =
            0; // earliest game time, in milliseconds, at which the result may be delivered; see delayResponses()
    };

    static void fail(RequestId id, bool unsent) {
        HttpResult result;
        result.error = "no network";
        result.unsent = unsent;
        mailbox::post([id, result] { onResultDue(id, result); });
    }
    static void onProgress(RequestId id, double received, double total);
    static void onResultArrived(RequestId id, const HttpResult& result);
    static void onResultDue(RequestId id, const HttpResult& result);

    std::map<RequestId, PendingRequest> pendingRequests_;
    Network network_ = Network::All;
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

void HttpClient::onResultDue(RequestId id, const HttpResult& result) {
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
