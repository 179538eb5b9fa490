#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/net/Http.h"

#include <optional>

namespace rt {

struct ReachabilityMonitor::State {
    HttpRequest request;
    double interval = 0;
    std::function<void(bool)> onChanged;
    std::optional<bool> lastPollSucceeded; // true if the last poll succeeded; none: no poll has finished since start()
    TimerId timer = 0;
    RequestId pollRequestId = 0;

    // The lambda below shares the ownership of `state`. Otherwise, `state` would be destroyed too early if the callback
    // `onChanged` destroys the ReachabilityMonitor.
    static void poll(const std::shared_ptr<State>& state, CallbackOwner* owner) {
        const bool isPolling = state->pollRequestId != 0;
        if (isPolling) return;
        state->pollRequestId = http().send(state->request, owner, [state](const HttpResult& result) {
            state->pollRequestId = 0;
            const bool hasChanged = state->lastPollSucceeded != result.ok; // also true after the first poll
            state->lastPollSucceeded = result.ok;
            if (hasChanged && state->onChanged) state->onChanged(result.ok);
        });
    }
};

ReachabilityMonitor::ReachabilityMonitor(std::string url, double everyMilliseconds, std::function<void(bool reachable)> changed)
    : state_(std::make_shared<State>()) {
    state_->request.url = std::move(url);
    state_->interval = everyMilliseconds;
    state_->onChanged = std::move(changed);
}

ReachabilityMonitor::~ReachabilityMonitor() { stop(); }

void ReachabilityMonitor::start() {
    if (isRunning()) return;
    state_->lastPollSucceeded.reset();
    state_->timer = timers().everyMilliseconds(state_->interval, this, [this] { State::poll(state_, this); });
    State::poll(state_, this);
}

void ReachabilityMonitor::stop() {
    // If polling was not started, do not call http(). The destructor also calls stop(), and if the program is ending, http()
    // would create a new HTTP service.
    if (!isRunning()) return;
    timers().cancel(state_->timer);
    http().cancel(state_->pollRequestId);
}

void ReachabilityMonitor::setUrl(std::string url) {
    state_->request.url = std::move(url);
    http().cancel(state_->pollRequestId);
    if (isRunning()) State::poll(state_, this);
}

bool ReachabilityMonitor::isRunning() const { return state_->timer != 0; }
bool ReachabilityMonitor::isReachable() const { return state_->lastPollSucceeded.value_or(false); }
void ReachabilityMonitor::setIdleTimeout(double milliseconds) { state_->request.idleTimeout = milliseconds; }
void ReachabilityMonitor::allowFileUrl() { state_->request.allowFileUrl = true; }

} // namespace rt
