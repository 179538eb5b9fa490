#pragma once

#include "social/networks/SocApiNetwork.h"

#include <string>

namespace hollyfen {

struct FBAction;

// Facebook. Not built yet.
class FBMNetwork : public SocApiNetwork {
public:
    static inline std::string APP_ID; // of the game at Facebook; a setting of the deployment
    static inline std::string FB_ACTION_URL;
    using SocApiNetwork::SocApiNetwork;
    std::string getLanguage() const override { return "en"; }
    std::string loginData() const override { return "FB"; }
    void sendAction(const FBAction&, const rt::Value&) {}
    static void AppEvent_EVENT_NAME_ACHIEVED_LEVEL(int) {}
    static void AppEvent_EVENT_NAME_PURCHASED(int) {}
    static void AppEvent_EVENT_NAME_ACTIVATED_APP() {}
};

} // namespace hollyfen
