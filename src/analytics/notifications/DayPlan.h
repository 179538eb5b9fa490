#pragma once

#include <cstdint>
#include <map>
#include <vector>

namespace hollyfen {

// Keeps reminders out of the night and hours apart. All times are seconds from the moment at which the plan is made.
class DayPlan {
public:
    static constexpr int INTERVAL = 3;                // hours between two of one day
    static constexpr int MIN_HOUR = 9, MAX_HOUR = 22; // of the player's day
    struct Entry {
        int id;
        std::int64_t seconds;
    };

    DayPlan();

    std::int64_t timeTrim(std::int64_t seconds) const; // by whole hours out of the night
    void add(int id, std::int64_t seconds);            // of two for the same time, the later one follows
    std::vector<Entry> entries() const;                // spaced out; what that pushes into the night is dropped

private:
    std::int64_t zone(std::int64_t seconds) const;  // seconds east of UTC at that time
    std::int64_t local(std::int64_t seconds) const; // since 1970

    std::int64_t now_; // since 1970
    std::map<std::int64_t, std::multimap<std::int64_t, int>> days_;
};

} // namespace hollyfen
