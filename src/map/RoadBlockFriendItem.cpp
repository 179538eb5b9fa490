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

void RoadBlockFriendItem::setData(Dialog& window, const SocApiUserPtr& user) {
    const bool canInvite = InviteFriendsDialog::canShow();
    getChild("plus_btn").setVisible(canInvite && !user);
    getChild("vip_sticker").setVisible(canInvite && user && user->vip);
    if (!canInvite) {
        // The player has no friend who could be invited to the game. The item then stays empty, even if there is a `user`.
        setAlpha(0.5);
        return;
    }
    if (user) {
        ImageLoaderA::loadAva(user->photo, getChild<rt::Sprite>("avatar_holder"));
        return;
    }
    onPress("plus_btn", [&window] {
        SendOpenLocationRequestDialog::getInstance().show();
        window.hide();
    });
}

} // namespace hollyfen
