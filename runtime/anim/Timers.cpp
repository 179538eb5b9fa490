#include "runtime/anim/Timers.h"

#include "runtime/anim/Time.h"
#include "runtime/data/Census.h"
#include "runtime/data/Guard.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <unordered_map>
#include <utility>

namespace rt {
namespace {

struct Timer {
    OwnerRef owner;
    std::function<void()> call;
    Ticks period = 1;
    static constexpr int endless = 0; // the timer repeats until it is cancelled
    int callsLeft = 1;                // or `endless`
};
struct TimerKey {
    Ticks dueTime;
    TimerId id; // timers with the same due time fire in the order in which they were set
    auto operator<=>(const TimerKey&) const = default;
};

std::map<TimerKey, std::shared_ptr<Timer>> queue;
std::unordered_map<TimerId, Ticks> dueTimes; // the due times of all timers in `queue`
TimerId lastId = 0;
TimerId runningTimer = 0; // the timer whose callback is running; 0: none

void addToQueue(const TimerKey& key, std::shared_ptr<Timer> timer) {
    queue.emplace(key, std::move(timer));
    dueTimes.emplace(key.id, key.dueTime);
}

void removeFromQueue(const TimerKey& key) {
    queue.erase(key);
    dueTimes.erase(key.id);
}

TimerId addTimer(double milliseconds, CallbackOwner* owner, std::function<void()> call, int times) {
    // The delay is at least one tick, so that the timer does not fire in the current game step.
    const Ticks period =
        std::max(Ticks(1), Ticks(std::llround(std::clamp(milliseconds, 0.0, 1e12) * double(ticksPerMillisecond))));
    const TimerKey key{gameTime() + period, ++lastId};
    addToQueue(key, std::make_shared<Timer>(Timer{weakRefOf(owner), std::move(call), period, times}));
    return key.id;
}

} // namespace

std::size_t census::timerCount() {
    return std::size_t(std::ranges::count_if(
        queue, [](const auto& entry) { return entry.first.id != runningTimer && entry.second->owner.isAlive(); }));
}

Timers& timers() {
    static Timers all;
    return all;
}

TimerId Timers::afterMilliseconds(double milliseconds, CallbackOwner* owner, std::function<void()> call) {
    return addTimer(milliseconds, owner, std::move(call), 1);
}

TimerId Timers::everyMilliseconds(double milliseconds, CallbackOwner* owner, std::function<void()> call, int times) {
    // With a period of 0, the timer fires once per game step.
    return addTimer(milliseconds > 0 ? milliseconds : seconds(ticksPerGameStep) * 1000, owner, std::move(call),
                    std::max(times, 0));
}

void Timers::cancel(TimerId& id) {
    const TimerId cancelledId = std::exchange(id, 0);
    const auto dueTime = dueTimes.find(cancelledId);
    if (dueTime == dueTimes.end()) return;
    // Remove the timer from both containers before it is destroyed, because destroying its callback may cancel other timers.
    const auto cancelledTimer = queue.extract({dueTime->second, cancelledId});
    dueTimes.erase(dueTime);
}

bool Timers::isRunning(TimerId id) const {
    const auto dueTime = dueTimes.find(id);
    if (dueTime == dueTimes.end()) return false;
    const bool isCallbackRunning = id == runningTimer;
    return isCallbackRunning || queue.at({dueTime->second, id})->owner.isAlive();
}

// Called in each game step. Calls the callbacks of all timers whose time has come.
void Timers::fireDue() {
    // The queue is sorted by time, so the first timer is always the next one.
    while (!queue.empty() && queue.begin()->first.dueTime <= gameTime()) {
        // Take the timer out of the queue. Copy it first, because its callback may cancel it.
        const auto [key, timer] = *queue.begin();
        removeFromQueue(key);
        if (!timer->owner.isAlive()) continue; // the object to which the callback belongs no longer exists

        // If the timer repeats, put it back into the queue for its next call. Do this before the callback runs, so that the
        // callback can cancel the timer.
        const bool isLastCall = timer->callsLeft == 1;
        if (timer->callsLeft != Timer::endless) --timer->callsLeft;
        if (!isLastCall) addToQueue({key.dueTime + timer->period, key.id}, timer);

        // Run the callback.
        runningTimer = key.id; // for isRunning()
        runGuarded("timer", timer->call);
        runningTimer = 0;
    }
}

double Timers::millisecondsUntilNext() const {
    if (queue.empty()) return 1000;
    return std::clamp(double(queue.begin()->first.dueTime - gameTime()) / double(ticksPerMillisecond), 0.0, 1000.0);
}

void Timers::clear() {
    dueTimes.clear();
    const auto removedTimers = std::exchange(queue, {}); // empty the queue first: destroying a callback may cancel other timers
}

} // namespace rt
