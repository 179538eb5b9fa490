#pragma once

#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

class Dialog;

// Shows the picture of one friend in a window. If there is no friend to show, this object contains a button with which the player
// can ask friends to open the next location. Exception: if the player has no friend who could be invited to the game, this object
// is always empty and half transparent.
class RoadBlockFriendItem : public Container {
public:
    // Adds a RoadBlockFriendItem to `holder` and makes it as large as `holder`. `user`: the friend to show; null: none.
    static void fill(rt::Sprite& holder, Dialog& window, const SocApiUserPtr& user = {});
    // Must be called only once. `window` is the window that contains this object.
    void setData(Dialog& window, const SocApiUserPtr& user = {});

protected:
    std::string parseUIClass() const override { return "RoadBlockFriendItemMobile"; }
};

} // namespace hollyfen
