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

// Shows the friend `user`, or a "plus" button if `user` is null.
void RoadBlockFriendItem::setData(Dialog& window, const SocApiUserPtr& user) {
    rt::DisplayObject &plusButton = getChild("plus_btn"), &vipSticker = getChild("vip_sticker");
    const bool canInviteFriends = InviteFriendsDialog::canShow();
    if (!canInviteFriends) { // the item stays empty, even if there is a friend to show
        plusButton.setVisible(false);
        vipSticker.setVisible(false);
        setAlpha(0.5);
        return;
    }
    plusButton.setVisible(!user);
    vipSticker.setVisible(user && user->vip);
    if (user) {
        ImageLoaderA::loadAva(user->photo, getChild<rt::Sprite>("avatar_holder"));
    } else {
        onPress("plus_btn", [&window] {
            SendOpenLocationRequestDialog::getInstance().show();
            window.hide();
        });
    }
}

} // namespace hollyfen
