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
using TimerKey = std::pair<Ticks, TimerId>; // sorted by time, then by the order in which the timers were set

std::map<TimerKey, Timer> queue;
std::unordered_map<TimerId, Ticks> dueTimes;
TimerId lastId = 0;

TimerId addTimer(double milliseconds, Owner* owner, std::function<void()> call, int times) {
    // The delay is at least one tick, so that the timer does not fire in the current game step.
    const Ticks period =
        std::max(Ticks(1), Ticks(std::llround(std::clamp(milliseconds, 0.0, 1e12) * double(ticksPerMillisecond))));
    const TimerKey due{gameTime() + period, ++lastId};
    queue.emplace(due, Timer{refOf(owner), std::move(call), period, times});
    dueTimes.emplace(due.second, due.first);
    return due.second;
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
    const TimerId cancelled = std::exchange(id, 0);
    const auto due = dueTimes.find(cancelled);
    if (due == dueTimes.end()) return;
    // Remove the timer from both containers before it is destroyed, because destroying its callback may cancel other timers.
    const auto ended = queue.extract({due->second, cancelled});
    dueTimes.erase(due);
}

bool Timers::isRunning(TimerId id) const {
    const auto due = dueTimes.find(id);
    if (due == dueTimes.end()) return false;
    const auto timer = queue.find({due->second, id});
    return timer == queue.end() || timer->second.owner.isAlive();
}

void Timers::fireDue() {
    while (!queue.empty() && queue.begin()->first.first <= gameTime()) {
        auto node = queue.extract(queue.begin());
        auto& [time, id] = node.key();
        Timer& timer = node.mapped();
        const bool last = timer.callsLeft == 1;
        if (last || !timer.owner.isAlive()) dueTimes.erase(id);
        if (!timer.owner.isAlive()) continue;
        runGuarded("timer", timer.call);
        const auto due = dueTimes.find(id);
        if (last || due == dueTimes.end()) continue; // the timer has finished, or its callback has cancelled it
        if (timer.callsLeft > 0) --timer.callsLeft;
        due->second = time += timer.period;
        queue.insert(std::move(node));
    }
}

double Timers::millisecondsUntilNext() const {
    if (queue.empty()) return 1000;
    return std::clamp(double(queue.begin()->first.first - gameTime()) / double(ticksPerMillisecond), 0.0, 1000.0);
}

void Timers::clear() {
    dueTimes.clear();
    const auto ended = std::exchange(queue, {});
}

} // namespace rt
