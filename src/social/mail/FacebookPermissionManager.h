#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Event.h"

#include <string>
#include <string_view>

namespace hollyfen {

// The permissions that the player has granted to the game on Facebook. When a permission is granted, an event with its name is
// dispatched.
class FacebookPermissionManager : public rt::Dispatcher {
public:
    static constexpr const char* PUBLISH_ACTIONS = "publish_actions";
    static constexpr const char* USER_FRIENDS = "user_friends";
    static FacebookPermissionManager& getInstance();

    bool checkPermission(std::string_view name) const;
    // Requests permissions. `names` are separated by commas. If PUBLISH_ACTIONS is among them, the waiting post is sent or
    // discarded. `answered` is called afterwards.
    void updatePermission(const std::string& names, OwnedCall<> answered = {});
    void updateSessionPermission(); // refreshes the permissions, because the player may have revoked one
    void checkStartPermission();    // called when the map opens; shows the permission dialogs that the server requests

private:
    FacebookPermissionManager() = default;
    void tellGrants(const std::string& names);

    bool publishDialogWasShown_ = false, friendsDialogWasShown_ = false;
};

} // namespace hollyfen
