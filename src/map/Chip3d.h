#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"
#include "social/SocApiUser.h"

namespace hollyfen {

class FriendMapIcon;
class MapLevel;

// Shows up to three friends at their level on the map, one behind the other. A tap on a friend who is stuck there sends help.
class Chip3d : public rt::Sprite {
public:
    static constexpr std::size_t MAX_FRIENDS_ON_CHIP = 3;

    Chip3d(const MapLevel& button, rt::Sprite& calls); // calls: the layer for the friends' calls for help
    int level_number() const { return level_; }
    Chip3d& initAva(const SocApiUserPtr& user); // adds a friend, up to MAX_FRIENDS_ON_CHIP
    void update();                              // call when the level comes near the screen
    void clean();                               // call when the level is far from the screen
    void updateJammedFriends();

private:
    void showFriend(const SocApiUserPtr& user);
    void onUnjammed(rt::Event& event);

    int level_;
    std::string gameType_;
    rt::Sprite& calls_;
    SocApiUsers friends_;
    std::vector<FriendMapIcon*> stuck_; // pictures of friends who were stuck when their picture was created
};

} // namespace hollyfen
