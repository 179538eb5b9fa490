#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"
#include "social/SocApiUser.h"

namespace hollyfen {

class FriendMapIcon;
class MapLevel;

// Shows the pictures of up to three friends who have reached the same level. A tap on a friend who is stuck on this level sends
// help.
class Chip3d : public rt::Sprite {
public:
    static constexpr std::size_t MAX_FRIENDS_ON_CHIP = 3;

    // `calls`: the map's layer for the speech bubbles in which stuck friends ask for help.
    Chip3d(const MapLevel& button, rt::Sprite& calls);
    int level_number() const { return level_; }
    Chip3d& initAva(const SocApiUserPtr& user); // adds a friend; does nothing if there are already MAX_FRIENDS_ON_CHIP
    void showFriends();                         // shows the pictures; must be called when the level comes near the screen
    void hideFriends();                         // hides the pictures; must be called when the level moves away from the screen
    void updateJammedFriends();                 // must be called when the list of friends who are stuck on a level has changed

private:
    void addFriendIcon(const SocApiUserPtr& user);
    void letPlayerHelp(FriendMapIcon& stuckFriend);
    void onStuckFriendHelped(rt::Event& event);

    int level_;
    std::string gameType_;
    rt::Sprite& speechBubbleLayer_;
    SocApiUsers friends_;
    // Pictures of the friends who are stuck. A picture is removed from this list when the player has helped the friend.
    std::vector<FriendMapIcon*> stuckFriends_;
};

} // namespace hollyfen
