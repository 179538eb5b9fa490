#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/net/Http.h"

#include <optional>

namespace rt {

struct Reachability::State {
    HttpRequest request;
    double every = 0;
    std::function<void(bool)> changed;
    std::optional<bool> last; // true if the last poll succeeded; none: no poll has finished since start()
    TimerId timer = 0;
    RequestId polling = 0;

    // The lambda below shares the ownership of `state`. Otherwise, `state` would be destroyed too early if the callback `changed`
    // destroys the Reachability object.
    static void poll(const std::shared_ptr<State>& state, Owner* owner) {
        if (state->polling != 0) return; // the previous poll is still running
        state->polling = http().send(state->request, owner, [state](const HttpResult& result) {
            state->polling = 0;
            if (state->last == result.ok) return;
            state->last = result.ok;
            if (state->changed) state->changed(result.ok);
        });
    }
};

Reachability::Reachability(std::string url, double everyMilliseconds, std::function<void(bool reachable)> changed)
    : state_(std::make_shared<State>()) {
    state_->request.url = std::move(url);
    state_->every = everyMilliseconds;
    state_->changed = std::move(changed);
}

Reachability::~Reachability() { stop(); }

void Reachability::start() {
    if (running()) return;
    state_->last.reset();
    state_->timer = timers().every(state_->every, this, [this] { State::poll(state_, this); });
    State::poll(state_, this);
}

void Reachability::stop() {
    // If polling was not started, do not call http(). The destructor also calls stop(), and if the program is ending, http()
    // would create a new HTTP service.
    if (!running()) return;
    timers().cancel(state_->timer);
    http().cancel(state_->polling);
}

void Reachability::setUrl(std::string url) {
    state_->request.url = std::move(url);
    http().cancel(state_->polling);
    if (running()) State::poll(state_, this);
}

bool Reachability::running() const { return state_->timer != 0; }
bool Reachability::reachable() const { return state_->last.value_or(false); }
void Reachability::setIdleTimeout(double milliseconds) { state_->request.idleTimeout = milliseconds; }
void Reachability::allowFile() { state_->request.allowFile = true; }

} // namespace rt
