#include "analytics/notifications/DayPlan.h"

#include "base/Timestamp.h"
#include "runtime/anim/Time.h"

#include <algorithm>

namespace hollyfen {
DayPlan::DayPlan() : now_(std::int64_t(rt::wallClock()) + rt::timeZoneMinutes() * 60) {}

int DayPlan::hourOf(std::int64_t seconds) const { return int((now_ + seconds) % Timestamp::DAY / Timestamp::HOUR); }

std::int64_t DayPlan::timeTrim(std::int64_t seconds) const {
    const int at = hourOf(seconds);
    if (at >= MAX_HOUR) return seconds + (24 - at + MIN_HOUR) * Timestamp::HOUR;
    return seconds + std::max(0, MIN_HOUR - at) * Timestamp::HOUR;
}

void DayPlan::add(int id, std::int64_t seconds) { days_[(now_ + seconds) / Timestamp::DAY].emplace(seconds, id); }

std::vector<DayPlan::Entry> DayPlan::entries() const {
    std::vector<Entry> all;
    for (const auto& [date, wishes] : days_) {
        std::int64_t earliest = wishes.begin()->first;
        for (const auto& [wished, id] : wishes) {
            const std::int64_t seconds = std::max(wished, earliest);
            if (timeTrim(seconds) != seconds) break;
            all.push_back({id, seconds});
            earliest = seconds + INTERVAL * Timestamp::HOUR;
        }
    }
    return all;
}

} // namespace hollyfen
