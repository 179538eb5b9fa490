#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"
#include "social/SocApiUser.h"

namespace hollyfen {

class FriendMapIcon;
class MapLevel;

// The friends who stand at one level of the map, the first in front. A tap on one who is stuck there sends help.
class Chip3d : public rt::Sprite {
public:
    static constexpr std::size_t MAX_FRIENDS_ON_CHIP = 3;

    Chip3d(const MapLevel& button, rt::Sprite& calls); // the layer of their calls for help
    int level_number() const { return level_; }
    Chip3d& initAva(const SocApiUserPtr& user); // nothing when it is full
    void update();                              // near the screen
    void clean();                               // far from it
    void updateJammedFriends();

private:
    void showFriend(const SocApiUserPtr& user);
    void onUnjammed(rt::Event& event);

    int level_;
    std::string gameType_;
    rt::Sprite& calls_;
    SocApiUsers friends_;
    std::vector<FriendMapIcon*> stuck_; // children that were stuck when they were made
};

} // namespace hollyfen
