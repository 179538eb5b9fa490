#pragma once

#include "analytics/KontagentApi.h"

#include <string>

namespace hollyfen {

// Events about loading the game, and about asking friends for help. The game does not send any of these events yet.
class CustomEventsController {
public:
    static constexpr const char* MODULE_LOAD_START = "module_load_start";
    static constexpr const char* MODULE_LOAD_COMPLETE = "module_load_complete";
    static constexpr const char* INIT_START = "init_start";
    static constexpr const char* SOCIAL_READY = "social_ready";
    static constexpr const char* USER_INFO_LOADED = "user_info_loaded";
    static constexpr const char* FRIENDS_INFO_LOADED = "friends_info_loaded";
    static constexpr const char* APP_FRIENDS_INFO_LOADED = "app_friends_info_loaded";
    static constexpr const char* LAND_DATA_LOADED = "land_data_loaded";
    static constexpr const char* GAME_DATA_READY = "game_data_ready";
    static constexpr const char* INVITE_FROM_MAP = "invite_from_map";
    static constexpr const char* INVITE_FROM_LEVEL = "invite_from_level";
    static constexpr const char* HELP_FROM_MAP = "help_from_map";
    static constexpr const char* HELP_FROM_LEVEL = "help_from_level";

    explicit CustomEventsController(KontagentApi& api) : api_(api) {}
    std::string userId;
    void track(const char* event) { api_.trackEvent(userId, event, rt::Value::record()); }

private:
    KontagentApi& api_; // lives as long as this controller, because KontagentApiWrapperMobile owns both
};

} // namespace hollyfen
