#pragma once

#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

class Dialog;

// A place for the picture of one friend in a window. If there is no friend to show, the place contains a button. This button
// opens a window in which the player can ask friends to open the next location. If the player has no friends who could be invited
// to the game, the place is empty and half transparent.
class RoadBlockFriendItem : public Container {
public:
    // Adds a RoadBlockFriendItem to `holder` and gives it the size of `holder`. `user`: the friend to show; null: none.
    static void fill(rt::Sprite& holder, Dialog& window, const SocApiUserPtr& user = {});
    // Must be called only once. `window` is the window that contains this object.
    void setData(Dialog& window, const SocApiUserPtr& user = {});

protected:
    std::string parseUIClass() const override { return "RoadBlockFriendItemMobile"; }
};

} // namespace hollyfen
