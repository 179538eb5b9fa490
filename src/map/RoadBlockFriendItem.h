#pragma once

#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

class Dialog;

// Shows a friend's picture in a window. Without a friend, shows a button for asking friends to open the next location.
class RoadBlockFriendItem : public Container {
public:
    // Adds a RoadBlockFriendItem to `holder` and makes it as large as `holder`. `user`: the friend to show; null: none.
    static void addTo(rt::Sprite& holder, Dialog& window, const SocApiUserPtr& user);
    // Adds the button for asking friends. The button is hidden if the player has no friends to invite to the game.
    static void addPlusButton(rt::Sprite& holder, Dialog& window) { addTo(holder, window, /*user=*/nullptr); }
    // Must be called only once. `window` is the window that contains this object.
    void setData(Dialog& window, const SocApiUserPtr& user = {});

protected:
    std::string parseUIClass() const override { return "RoadBlockFriendItemMobile"; }
};

} // namespace hollyfen
