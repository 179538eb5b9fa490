#include "runtime/anim/Timers.h"

#include "runtime/anim/Time.h"
#include "runtime/data/Census.h"
#include "runtime/data/Guard.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>
#include <utility>

namespace rt {
namespace {

struct Timer {
    OwnerRef owner;
    std::function<void()> call;
    Ticks period = 1;
    int callsLeft = 1; // 0: the timer repeats until it is cancelled
};
struct TimerKey {
    Ticks dueTime;
    TimerId id; // timers with the same due time fire in the order in which they were set
    auto operator<=>(const TimerKey&) const = default;
};

// While a timer's callback runs, the timer is not in `queue`. If the timer will fire again, it stays in `dueTimes`.
std::map<TimerKey, Timer> queue;
std::unordered_map<TimerId, Ticks> dueTimes;
TimerId lastId = 0;

TimerId addTimer(double milliseconds, Owner* owner, std::function<void()> call, int times) {
    // The delay is at least one tick, so that the timer does not fire in the current game step.
    const Ticks period =
        std::max(Ticks(1), Ticks(std::llround(std::clamp(milliseconds, 0.0, 1e12) * double(ticksPerMillisecond))));
    const TimerKey key{gameTime() + period, ++lastId};
    queue.emplace(key, Timer{refOf(owner), std::move(call), period, times});
    dueTimes.emplace(key.id, key.dueTime);
    return key.id;
}

} // namespace

std::size_t census::timerCount() {
    return std::size_t(std::ranges::count_if(queue, [](const auto& entry) { return entry.second.owner.isAlive(); }));
}

Timers& timers() {
    static Timers all;
    return all;
}

TimerId Timers::afterMilliseconds(double milliseconds, Owner* owner, std::function<void()> call) {
    return addTimer(milliseconds, owner, std::move(call), 1);
}

TimerId Timers::everyMilliseconds(double milliseconds, Owner* owner, std::function<void()> call, int times) {
    // With a period of 0, the timer fires once per game step.
    return addTimer(milliseconds > 0 ? milliseconds : seconds(ticksPerStep) * 1000, owner, std::move(call), std::max(times, 0));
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
    const auto timer = queue.find({dueTime->second, id});
    const bool callbackIsRunning = timer == queue.end();
    return callbackIsRunning || timer->second.owner.isAlive();
}

// Calls all timers whose time has come. `queue` contains the waiting timers, sorted by time. `dueTimes` contains the time of each
// timer that will still fire.
void Timers::fireDue() {
    while (!queue.empty() && queue.begin()->first.dueTime <= gameTime()) {
        auto entry = queue.extract(queue.begin()); // the callback may change the queue
        TimerKey& key = entry.key();
        Timer& timer = entry.mapped();
        const bool isLastCall = timer.callsLeft == 1;
        if (isLastCall || !timer.owner.isAlive()) dueTimes.erase(key.id);
        if (!timer.owner.isAlive()) continue;
        runGuarded("timer", timer.call);
        const auto dueTime = dueTimes.find(key.id);
        if (dueTime == dueTimes.end()) continue; // this was the last call, or the callback has cancelled the timer
        if (timer.callsLeft > 0) --timer.callsLeft;
        key.dueTime += timer.period;
        dueTime->second = key.dueTime;
        queue.insert(std::move(entry));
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
