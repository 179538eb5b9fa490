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
    int hourOf(std::int64_t seconds) const;

    std::int64_t now_; // local, since 1970
    std::map<std::int64_t, std::multimap<std::int64_t, int>> days_;
};

} // namespace hollyfen
