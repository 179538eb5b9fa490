#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Event.h"

#include <string>
#include <string_view>

namespace hollyfen {

// What the player allows the game on Facebook. A grant is an event of the permission's name.
class FacebookPermissionManager : public rt::Dispatcher {
public:
    static constexpr const char* PUBLISH_ACTIONS = "publish_actions";
    static constexpr const char* USER_FRIENDS = "user_friends";
    static FacebookPermissionManager& getInstance();

    bool checkPermission(std::string_view name) const;
    // `names` are joined by commas. The answer about PUBLISH_ACTIONS sends or drops the post that waits; `answered` follows.
    void updatePermission(const std::string& names, OwnedCall<> answered = {});
    void updateSessionPermission(); // he may have taken one back meanwhile
    void checkStartPermission();    // on the way to the map

private:
    FacebookPermissionManager() = default;
    void tellGrants(const std::string& names);

    bool publishDialogWasShown_ = false, friendsDialogWasShown_ = false;
};

} // namespace hollyfen
