#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// Sends events to a partner company's statistics service. The game never calls init(), so the events go to the service's test
// server.
class PellStatistics {
public:
    static constexpr const char* MISSION_TYPE_STARTED = "started";
    static constexpr const char* MISSION_TYPE_WON = "won";
    static constexpr const char* MISSION_TYPE_FAILED = "failed";
    static constexpr const char* MISSION_TYPE_ABORTED = "aborted";
    static constexpr const char* AD_TYPE_INSTALL = "install";
    static constexpr const char* AD_TYPE_CLICK = "click";
    static constexpr const char* CUSTOM_LEVEL_WIN_BOAST = "level_win_boast";

    // Names of events that the game never sends.
    static constexpr const char* CUSTOM_LEVEL_RECORD_BOAST = "level_record_boast";
    static constexpr const char* EVENT_UNLOCK_WINDOW_OPENED = "open_un_locker";
    static constexpr const char* EVENT_ASK_TO_UNLOCK = "ask_unlock_location";
    static constexpr const char* EVENT_INVITE_TO_UNLOCK = "invite_unlock_location";
    static constexpr const char* EVENT_FIRST_GAME_LOAD = "first_load";
    static constexpr const char* LOADING_STEP_LOGO_SHOWN = "pre_preloader_init";
    static constexpr const char* LOADING_STEP_LOGO_HIDDEN = "pre_preloader_dispose";
    static constexpr const char* LOADING_STEP_LAUNCHER = "pre_preloader_init_launcher";
    static constexpr const char* LOADING_STEP_START = "start";
    static constexpr const char* LOADING_STEP_MODULES = "modules";
    static constexpr const char* LOADING_STEP_3D_GRAPHICS = "3d";
    static constexpr const char* LOADING_STEP_SOCIAL_NETWORK = "soc";
    static constexpr const char* LOADING_STEP_LOGIN = "auth";
    static constexpr const char* EVENT_TUTORIAL = "tutor";

    PellStatistics() = delete;

    static void init(const std::string& applicationId, const std::string& user);
    static bool isInitialized();
    static void startSession(); // starts to send a "session" event every minute

    // The next three functions do nothing, because the statistics service does not accept these events.
    static void trackLaunch(const std::string& /*gender*/, int /*age*/, int /*friends*/, const std::string& /*inviter*/,
                            const std::string& /*country*/, const std::string& /*group*/) {}
    static void trackCpu(const std::string& /*gender*/, int /*age*/, int /*friends*/, const std::string& /*country*/,
                         int /*level*/, const std::string& /*group*/) {}
    static void trackAdCompanies(const std::string& /*referrer*/, const std::string& /*type*/) {}

    // The next functions leave negative parameters out of the event.
    static void trackPayment(int price, int amount, int level, bool real, int item = -1);
    static void trackUseBooster(int booster, int level);
    static void trackRequest(const std::string& fromUser, const std::string& toUsers); // `toUsers`: separated by commas
    static void trackPost(const std::string& type);
    static void trackMission(std::string_view type, int level, int completion = -1);
    // If `value` is -1, the event contains a counter instead: 0 in the first such event, 1 in the second, and so on.
    static void trackCustom(std::string_view type, int value, std::string_view extra = {});
    static void trackFirstLevels(int level, int value, std::string_view step = {}); // does nothing for levels above 10
};

} // namespace hollyfen
