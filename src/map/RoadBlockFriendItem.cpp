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
// is null, it shows a "plus" button, with which the player can ask friends. `window` is the window that contains this item.
void RoadBlockFriendItem::setData(Dialog& window, const SocApiUserPtr& user) {
    rt::DisplayObject &plusButton = getChild("plus_btn"), &vipSticker = getChild("vip_sticker");

    // The item is greyed out if the player has no friends to invite to the game.
    const bool canInviteFriends = InviteFriendsDialog::canShow();
    if (!canInviteFriends) {
        plusButton.setVisible(false);
        vipSticker.setVisible(false);
        setAlpha(0.5);
        return;
    }

    // Show either the friend's photo or the "plus" button.
    plusButton.setVisible(!user);
    vipSticker.setVisible(user && user->vip); // a badge for friends with the VIP subscription
    if (user) {
        ImageLoaderA::loadAva(user->photo, getChild<rt::Sprite>("avatar_holder"));
    } else {
        onPress("plus_btn", [&window] {
            SendOpenLocationRequestDialog::getInstance().show(); // the player chooses friends in this window
            window.hide();
        });
    }
}

} // namespace hollyfen
