#pragma once

#include <cstdint>
#include <map>
#include <vector>

namespace hollyfen {

// Plans reminders so that none comes at night and there are some hours between them. All times are in seconds, counted from the
// creation of the plan.
class DayPlan {
public:
    static constexpr int INTERVAL = 3;                // hours between two reminders on the same day
    static constexpr int MIN_HOUR = 9, MAX_HOUR = 22; // in the player's local time
    struct Entry {
        int id;
        std::int64_t seconds;
    };

    DayPlan();

    std::int64_t timeTrim(std::int64_t seconds) const; // moves a time at night to the next morning; the minutes stay the same
    // If two reminders have the same time, the one that was added first comes first.
    void add(int id, std::int64_t seconds);
    // Returns the reminders with at least INTERVAL hours between them. A reminder that would therefore come at night is dropped.
    std::vector<Entry> entries() const;

private:
    std::int64_t zone(std::int64_t seconds) const;  // seconds east of UTC at that time
    std::int64_t local(std::int64_t seconds) const; // local time at that moment, in seconds since 1970

    std::int64_t now_; // UTC, in seconds since 1970
    std::map<std::int64_t, std::multimap<std::int64_t, int>> days_;
};

} // namespace hollyfen
