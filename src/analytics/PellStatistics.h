#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// The statistics of our partners. Until `init` binds it to one of their applications, events go unsigned to their test server.
// Without a network they are dropped.
class PellStatistics {
public:
    static constexpr const char* MISSION_TYPE_STARTED = "started";
    static constexpr const char* MISSION_TYPE_WON = "won";
    static constexpr const char* MISSION_TYPE_FAILED = "failed";
    static constexpr const char* MISSION_TYPE_ABORTED = "aborted";
    static constexpr const char* AD_TYPE_INSTALL = "install";
    static constexpr const char* AD_TYPE_CLICK = "click";
    static constexpr const char* CUSTOM_LEVEL_WIN_BOAST = "level_win_boast";
    static constexpr const char* CUSTOM_LEVEL_RECORD_BOAST = "level_record_boast";

    PellStatistics() = delete;

    static void init(const std::string& applicationId, const std::string& user);
    static bool initialized();
    static void startSession(); // from now on a sign of life every minute

    // A number below 0 is not sent.
    static void trackPayment(int price, int amount, int level, bool real, int item = -1);
    static void trackUseBooster(int booster, int level);
    static void trackRequest(const std::string& fromUser, const std::string& toUsers); // joined by commas
    static void trackPost(const std::string& type);
    static void trackMission(std::string_view type, int level, int completion = -1);
    static void trackCustom(std::string_view type, int value, std::string_view extra = {}); // -1: a running number
    static void trackFirstLevels(int level, int value, std::string_view step = {});         // later ones are not reported
};

} // namespace hollyfen
