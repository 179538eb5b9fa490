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

// Shows the friend `user`, or a "plus" button if `user` is null. But if no friend is left who could be invited to the game, the
// item stays empty in both cases.
void RoadBlockFriendItem::setData(Dialog& window, const SocApiUserPtr& user) {
    const bool staysEmpty = !InviteFriendsDialog::canShow();
    getChild("plus_btn").setVisible(!staysEmpty && !user);
    getChild("vip_sticker").setVisible(!staysEmpty && user && user->vip);
    if (staysEmpty) {
        setAlpha(0.5);
    } else if (user) {
        ImageLoaderA::loadAva(user->photo, getChild<rt::Sprite>("avatar_holder"));
    } else {
        onPress("plus_btn", [&window] {
            SendOpenLocationRequestDialog::getInstance().show();
            window.hide();
        });
    }
}

} // namespace hollyfen
