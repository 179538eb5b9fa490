#pragma once

#include "runtime/anim/Time.h"

#include <cstdint>
#include <map>
#include <vector>

namespace hollyfen {

// Plans reminders: none at night, and some hours between two reminders.
// All times that are named `seconds` are counted from the creation of the plan.
class ReminderPlan {
public:
    static constexpr int INTERVAL = 3;                // minimum number of hours between two reminders on the same day
    static constexpr int MIN_HOUR = 9, MAX_HOUR = 22; // reminders may only appear between these hours, in the player's local time
    struct Reminder {
        int id;
        std::int64_t seconds;
    };

    // If the time is at night, returns a time on the next morning with the same minutes: 23:15 becomes 9:15. Otherwise returns
    // the time unchanged.
    std::int64_t timeTrim(std::int64_t seconds) const;
    // Adds a reminder. If two reminders are planned for the same time, the reminder that was added first appears first.
    void add(int id, std::int64_t seconds);
    // Returns the planned reminders, with at least INTERVAL between two reminders on the same day.
    // If a reminder would appear at night, this reminder and all later reminders of the same day are dropped.
    std::vector<Reminder> reminders() const;

private:
    std::int64_t toLocalTime(std::int64_t seconds) const; // returns seconds since 1970 in the player's time zone
    std::int64_t addHours(std::int64_t seconds, int hours) const;

    std::int64_t creationTime_ = std::int64_t(rt::wallClock()); // UTC, in seconds since 1970
    std::map<std::int64_t, std::multimap<std::int64_t, int>> remindersByDay_;
};

} // namespace hollyfen
