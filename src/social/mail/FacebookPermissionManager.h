#pragma once

#include "base/OwnedCallback.h"
#include "runtime/data/Event.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Checks and requests the player's permissions on Facebook. When a permission is granted, dispatches an event with the
// permission's name.
class FacebookPermissionManager : public rt::EventDispatcher {
public:
    static constexpr const char* PUBLISH_ACTIONS = "publish_actions";
    static constexpr const char* USER_FRIENDS = "user_friends";
    static FacebookPermissionManager& getInstance();

    bool checkPermission(std::string_view name) const;
    // Asks the player for permissions. `names`: separated by commas. `answered` is
    // called after the player's answer or after an error.
    void updatePermission(const std::string& names, OwnedCallback<> answered = {});
    void updateSessionPermission(); // loads the permissions from Facebook again; the player can revoke them on Facebook
    // Called when the player goes from the main menu to the map. Tells the game server which permissions are granted. If the
    // server requests this, asks the player for missing permissions.
    void checkStartPermission();

private:
    FacebookPermissionManager() = default;
    void announceGrantedPermissions(const std::string& names);

    bool publishDialogWasShown_ = false, friendsDialogWasShown_ = false;
};

} // namespace hollyfen
