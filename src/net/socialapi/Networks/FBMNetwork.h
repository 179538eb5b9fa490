#pragma once

#include "net/socialapi/Networks/SocApiNetwork.h"

#include <string>

namespace hollyfen {

// Facebook. Not built yet.
class FBMNetwork : public SocApiNetwork {
public:
    static constexpr const char* APP_ID = "";
    static inline std::string FB_ACTION_URL;
    using SocApiNetwork::SocApiNetwork;
    std::string getLanguage() const override { return "en"; }
    std::string loginData() const override { return "FB"; }
    static void AppEvent_EVENT_NAME_ACHIEVED_LEVEL(int) {}
    static void AppEvent_EVENT_NAME_PURCHASED(int) {}
    static void AppEvent_EVENT_NAME_ACTIVATED_APP() {}
};

} // namespace hollyfen
