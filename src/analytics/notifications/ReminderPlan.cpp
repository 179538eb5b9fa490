#include "analytics/notifications/ReminderPlan.h"

#include "base/Timestamp.h"
#include "runtime/anim/Time.h"

#include <algorithm>
#include <ctime>

namespace hollyfen {

ReminderPlan::ReminderPlan() : creationTime_(std::int64_t(rt::wallClock())) {}

std::int64_t ReminderPlan::timeZoneOffset(std::int64_t seconds) const {
    const std::time_t time = creationTime_ + seconds;
    std::tm local{};
    localtime_r(&time, &local);
    return local.tm_gmtoff;
}

std::int64_t ReminderPlan::toLocalTime(std::int64_t seconds) const { return creationTime_ + seconds + timeZoneOffset(seconds); }

std::int64_t ReminderPlan::timeTrim(std::int64_t seconds) const {
    const int at = int(toLocalTime(seconds) % Timestamp::DAY / Timestamp::HOUR);
    if (at >= MIN_HOUR && at < MAX_HOUR) return seconds;
    const std::int64_t morning = seconds + (at < MIN_HOUR ? MIN_HOUR - at : 24 - at + MIN_HOUR) * Timestamp::HOUR;
    // The offsets differ if daylight saving time starts or ends in this night.
    return morning + timeZoneOffset(seconds) - timeZoneOffset(morning);
}

void ReminderPlan::add(int id, std::int64_t seconds) {
    remindersByDay_[toLocalTime(seconds) / Timestamp::DAY].emplace(seconds, id);
}

std::vector<ReminderPlan::Reminder> ReminderPlan::reminders() const {
    std::vector<Reminder> all;
    for (const auto& [date, wishes] : remindersByDay_) {
        std::int64_t earliest = wishes.begin()->first;
        for (const auto& [wished, id] : wishes) {
            const std::int64_t seconds = std::max(wished, earliest);
            if (timeTrim(seconds) != seconds) break; // it is night: drop this reminder and all later ones of this day
            all.push_back({id, seconds});
            earliest = seconds + INTERVAL * Timestamp::HOUR;
        }
    }
    return all;
}

} // namespace hollyfen
