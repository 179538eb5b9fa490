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

    // Nothing sends these.
    static constexpr const char* CUSTOM_OPEN_UN_LOCKER = "open_un_locker";
    static constexpr const char* CUSTOM_ASK_UNLOCK_LOCATION = "ask_unlock_location";
    static constexpr const char* CUSTOM_INVITE_UNLOCK_LOCATION = "invite_unlock_location";
    static constexpr const char* CUSTOM_FIRST_LOAD = "first_load"; // and its steps
    static constexpr const char* CUSTOM_PRE_PRELOADER_INIT = "pre_preloader_init";
    static constexpr const char* CUSTOM_PRE_PRELOADER_DISPOSE = "pre_preloader_dispose";
    static constexpr const char* CUSTOM_PRE_PRELOADER_INIT_LAUNCHER = "pre_preloader_init_launcher";
    static constexpr const char* CUSTOM_START = "start";
    static constexpr const char* CUSTOM_MODULES = "modules";
    static constexpr const char* CUSTOM_3D = "3d";
    static constexpr const char* CUSTOM_SOC = "soc";
    static constexpr const char* CUSTOM_AUTH = "auth";
    static constexpr const char* CUSTOM_TUTOR = "tutor";

    PellStatistics() = delete;

    static void init(const std::string& applicationId, const std::string& user);
    static bool initialized();
    static void startSession(); // from now on a sign of life every minute

    // The partners do not take these three.
    static void trackLaunch(const std::string& /*gender*/, int /*age*/, int /*friends*/, const std::string& /*inviter*/,
                            const std::string& /*country*/, const std::string& /*group*/) {}
    static void trackCpu(const std::string& /*gender*/, int /*age*/, int /*friends*/, const std::string& /*country*/,
                         int /*level*/, const std::string& /*group*/) {}
    static void trackAdCompanies(const std::string& /*referrer*/, const std::string& /*type*/) {}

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
