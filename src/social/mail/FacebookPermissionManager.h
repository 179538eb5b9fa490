#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Event.h"

#include <string>
#include <string_view>

namespace hollyfen {

// Checks and requests the permissions that the player can grant to the game on Facebook. When the player has granted a
// permission, this class dispatches an event with the permission's name.
class FacebookPermissionManager : public rt::Dispatcher {
public:
    static constexpr const char* PUBLISH_ACTIONS = "publish_actions";
    static constexpr const char* USER_FRIENDS = "user_friends";
    static FacebookPermissionManager& getInstance();

    bool checkPermission(std::string_view name) const;
    // Asks the player for permissions. `names`: the permissions, separated by commas. `answered` is called after the player's
    // answer or after an error. If `names` contains PUBLISH_ACTIONS, the answer also decides whether PostingManager sends or
    // discards its waiting post.
    void updatePermission(const std::string& names, OwnedCall<> answered = {});
    void updateSessionPermission(); // loads the permissions from Facebook again; the player can revoke them on Facebook
    // Called when the map opens. Tells the game server which permissions the player has granted. If the server wants the game to
    // request a missing permission, asks the player for this permission, but only once per run.
    void checkStartPermission();

private:
    FacebookPermissionManager() = default;
    void tellGrants(const std::string& names);

    bool publishDialogWasShown_ = false, friendsDialogWasShown_ = false;
};

} // namespace hollyfen
