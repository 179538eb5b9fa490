#include "social/mail/SendOpenLocationRequestDialog.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "social/FriendsHelper.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {

void SendOpenLocationRequestDialog::fillLayout() {
    FriendPickerDialog::fillLayout();
    const auto invite = [] {
        if (NetworkChecker::getInstance().networkAvailable() && PellSocApi::api) PellSocApi::api->showInviteWindow();
    };
    onPress("btnInvite", LangManager::get("invite"), invite).setVisible(true);
}

SocApiUsers SendOpenLocationRequestDialog::possibleRecipients() const {
    return FriendsHelper::getNotLocked(FriendsManager::instance().appFriends(), Connection::FRIEND_REQUEST_UNLOCK);
}

void SendOpenLocationRequestDialog::sendRequests(const SocApiUsers& chosen) {
    Connection::sendRequestsToFriends(idsOf(chosen), Connection::FRIEND_REQUEST_UNLOCK, Main::player.level());
}

} // namespace hollyfen
