#pragma once

#include "runtime/data/Event.h"
#include "social/networks/FacebookModule.h"

#include <string_view>

namespace hollyfen {

// Not built yet.
class FacebookPermissionManager : public rt::Dispatcher {
public:
    static constexpr const char* PUBLISH_ACTIONS = "publish_actions";
    static constexpr const char* USER_FRIENDS = "user_friends";
    static FacebookPermissionManager& getInstance() {
        static FacebookPermissionManager manager;
        return manager;
    }
    void checkStartPermission() {}
    void updateSessionPermission() {}
    bool checkPermission(std::string_view name) const { return FacebookModule::instance().isPermissionGranted(name); }
    void updatePermission(std::string_view) {}
};

} // namespace hollyfen
