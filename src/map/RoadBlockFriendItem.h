#pragma once

#include "social/SocApiUser.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

class Dialog;

// The place of one friend in a window: their picture, or a button that leads to asking the friends to open the next location.
// Pale and idle for a player who has nobody left to invite.
class RoadBlockFriendItem : public Container {
public:
    static void fill(rt::Sprite& holder, Dialog& window, const SocApiUserPtr& user = {}); // with one of the holder's size
    void setData(Dialog& window, const SocApiUserPtr& user = {});                         // once; the window holds the slot

protected:
    std::string parseUIClass() const override { return "RoadBlockFriendItemMobile"; }
};

} // namespace hollyfen
