#pragma once

#include <string>

namespace hollyfen {

// Not built yet.
class FBMNetwork {
public:
    static constexpr const char* APP_ID = "";
    static inline std::string FB_ACTION_URL;
    static void AppEvent_EVENT_NAME_ACHIEVED_LEVEL(int) {}
    static void AppEvent_EVENT_NAME_PURCHASED(int) {}
    static void AppEvent_EVENT_NAME_ACTIVATED_APP() {}
};

} // namespace hollyfen
