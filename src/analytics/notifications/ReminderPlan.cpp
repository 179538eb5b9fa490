#include "analytics/notifications/ReminderPlan.h"

#include "base/Timestamp.h"

#include <algorithm>
#include <ctime>

namespace hollyfen {

// Returns what the player's clock will show, `seconds` after the creation of this plan. The plan needs this, because reminders
// must not appear at night.
std::int64_t ReminderPlan::toLocalTime(std::int64_t seconds) const {
    const std::time_t time = creationTime_ + seconds;
    std::tm local{};
    localtime_r(&time, &local);
    return time + local.tm_gmtoff; // adds the difference between the player's time zone and UTC
}

// Adds hours to a time, as the player's clock shows it: 23:15 plus ten hours is always 9:15, even if summer time begins or ends
// during the night. `seconds` and the result are times in seconds, counted from the creation of this plan.
std::int64_t ReminderPlan::addHours(std::int64_t seconds, int hours) const {
    const std::int64_t duration = hours * Timestamp::HOUR;
    const std::int64_t end = seconds + duration;

    // If summer time begins in between, the clock advances by one hour more than `duration`. Return an earlier time then.
    const std::int64_t clockAdvance = toLocalTime(end) - toLocalTime(seconds);
    return end - (clockAdvance - duration);
}

// Moves a time at night to the next morning. Returns any other time unchanged. All times are in seconds since the creation of
// this plan.
std::int64_t ReminderPlan::timeTrim(std::int64_t seconds) const {
    const int hour = int(toLocalTime(seconds) % Timestamp::DAY / Timestamp::HOUR);
    const bool isDaytime = hour >= MIN_HOUR && hour < MAX_HOUR;
    if (isDaytime) return seconds;
    const int hoursUntilMorning = hour < MIN_HOUR ? MIN_HOUR - hour : 24 - hour + MIN_HOUR;
    return addHours(seconds, hoursUntilMorning);
}

void ReminderPlan::add(int id, std::int64_t seconds) {
    remindersByDay_[toLocalTime(seconds) / Timestamp::DAY].emplace(seconds, id);
}

// Returns the planned reminders. On the same day, there are at least three hours between two reminders. If a reminder would
// appear at night, this reminder and all later reminders of the same day are dropped.
std::vector<ReminderPlan::Reminder> ReminderPlan::reminders() const {
    std::vector<Reminder> all;
    for (const auto& [day, remindersOfDay] : remindersByDay_) { // the reminders of a day are sorted by time
        std::int64_t earliest = remindersOfDay.begin()->first;  // the next reminder must not appear before this time
        for (const auto& [plannedSeconds, id] : remindersOfDay) {
            // If the reminder is too close to the previous one, show it later.
            const std::int64_t seconds = std::max(plannedSeconds, earliest);

            const bool isAtNight = timeTrim(seconds) != seconds; // timeTrim() changes only times at night
            if (isAtNight) break;                                // also drops the later reminders of this day

            // Keep the reminder. The next one can appear three hours later.
            all.push_back({id, seconds});
            earliest = seconds + INTERVAL * Timestamp::HOUR;
        }
    }
    return all;
}

} // namespace hollyfen
