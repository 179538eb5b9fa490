#include "map/RoadBlockFriendItem.h"

#include "social/mail/InviteFriendsDialog.h"
#include "social/mail/SendOpenLocationRequestDialog.h"
#include "toolkit/ImageLoaderA.h"
#include "toolkit/windows/Dialog.h"

namespace hollyfen {

void RoadBlockFriendItem::addTo(rt::Sprite& holder, Dialog& window, const SocApiUserPtr& user) {
    const auto slot = rt::make<RoadBlockFriendItem>();
    slot->setWidth(holder.width());
    slot->setHeight(holder.height());
    holder.add(slot)->setData(window, user);
}

// Friends can help the player to open the next location on the map. This item shows the friend who has helped (`user`). If `user`
// is null, it shows a "plus" button, with which the player can ask friends. If the player has no friends to invite to the game,
// the item is always empty and greyed out. `window` is the window that contains this item.
void RoadBlockFriendItem::setData(Dialog& window, const SocApiUserPtr& user) {
    rt::DisplayObject &plusButton = getChild("plus_btn"), &vipSticker = getChild("vip_sticker");

    // Decide what the item shows.
    const bool isEmpty = !InviteFriendsDialog::canShow(); // true if the player has no friends to invite
    const bool showsFriend = !isEmpty && user;
    const bool showsPlusButton = !isEmpty && !user;

    // Show it.
    plusButton.setVisible(showsPlusButton);
    vipSticker.setVisible(showsFriend && user->vip); // a badge for friends with the VIP subscription
    if (isEmpty) setAlpha(0.5);
    if (showsFriend) ImageLoaderA::loadAva(user->photo, getChild<rt::Sprite>("avatar_holder"));
    if (showsPlusButton) {
        onPress("plus_btn", [&window] {
            SendOpenLocationRequestDialog::getInstance().show(); // the player chooses friends in this window
            window.hide();
        });
    }
}

} // namespace hollyfen
