#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/net/Http.h"

#include <optional>

namespace rt {

struct Reachability::State {
    HttpRequest request;
    double interval = 0;
    std::function<void(bool)> onChanged;
    std::optional<bool> lastResult; // true if the last poll succeeded; none: no poll has finished since start()
    TimerId timer = 0;
    RequestId pollRequestId = 0;

    // The lambda below shares the ownership of `state`. Otherwise, `state` would be destroyed too early if the callback
    // `onChanged` destroys the Reachability object.
    static void poll(const std::shared_ptr<State>& state, Owner* owner) {
        if (state->pollRequestId != 0) return; // the previous poll is still running
        state->pollRequestId = http().send(state->request, owner, [state](const HttpResult& result) {
            state->pollRequestId = 0;
            if (state->lastResult == result.ok) return;
            state->lastResult = result.ok;
            if (state->onChanged) state->onChanged(result.ok);
        });
    }
};

Reachability::Reachability(std::string url, double everyMilliseconds, std::function<void(bool reachable)> changed)
    : state_(std::make_shared<State>()) {
    state_->request.url = std::move(url);
    state_->interval = everyMilliseconds;
    state_->onChanged = std::move(changed);
}

Reachability::~Reachability() { stop(); }

void Reachability::start() {
    if (running()) return;
    state_->lastResult.reset();
    state_->timer = timers().every(state_->interval, this, [this] { State::poll(state_, this); });
    State::poll(state_, this);
}

void Reachability::stop() {
    // If polling was not started, do not call http(). The destructor also calls stop(), and if the program is ending, http()
    // would create a new HTTP service.
    if (!running()) return;
    timers().cancel(state_->timer);
    http().cancel(state_->pollRequestId);
}

void Reachability::setUrl(std::string url) {
    state_->request.url = std::move(url);
    http().cancel(state_->pollRequestId);
    if (running()) State::poll(state_, this);
}

bool Reachability::running() const { return state_->timer != 0; }
bool Reachability::reachable() const { return state_->lastResult.value_or(false); }
void Reachability::setIdleTimeout(double milliseconds) { state_->request.idleTimeout = milliseconds; }
void Reachability::allowFileUrl() { state_->request.allowFileUrl = true; }

} // namespace rt
