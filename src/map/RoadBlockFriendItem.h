#pragma once

#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

class Dialog;

// A slot for one friend in a window. It shows the friend's picture, or a button that opens the window for asking friends to open
// the next location. If the player has no friends left to invite, the slot is half transparent and does nothing.
class RoadBlockFriendItem : public Container {
public:
    static void fill(rt::Sprite& holder, Dialog& window, const SocApiUserPtr& user = {}); // adds a slot of the holder's size
    void setData(Dialog& window, const SocApiUserPtr& user = {}); // call once; `window` must contain the slot

protected:
    std::string parseUIClass() const override { return "RoadBlockFriendItemMobile"; }
};

} // namespace hollyfen
