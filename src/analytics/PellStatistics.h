#pragma once

#include <string_view>

namespace hollyfen {

// The partners' statistics. Not built yet.
class PellStatistics {
public:
    static constexpr const char* MISSION_TYPE_WON = "won";
    static constexpr const char* MISSION_TYPE_ABORTED = "aborted";
    static void trackMission(std::string_view, int, int = -1) {}
    static void trackCustom(std::string_view, int, std::string_view = {}) {}
    static void trackPayment(int, int, int, bool, int = -1) {}
    static void trackUseBooster(int, int) {}
};

} // namespace hollyfen
