#include "social/mail/SendAskLifeRequestDialog.h"

#include "data/UserLock.h"
#include "server/Connection.h"
#include "social/FriendsHelper.h"
#include "social/FriendsManager.h"

namespace hollyfen {

// Leaves out friends whom the player has already asked, and friends who have already sent a life or have thanked for a life.
SocApiUsers SendAskLifeRequestDialog::possibleRecipients() const {
    SocApiUsers list = FriendsHelper::getNotLocked(FriendsManager::instance().appFriends(), Connection::FRIEND_REQUEST_LIFE);
    std::erase_if(list, [](const SocApiUserPtr& user) {
        return UserLock::instance().isLocked(user->network_id, Connection::FRIEND_REQUEST_SEND_LIFE) ||
               UserLock::instance().isLocked(user->network_id, Connection::FRIEND_SEND_LIFE_THANKS);
    });
    return list;
}

void SendAskLifeRequestDialog::sendRequests(const SocApiUsers& chosen) {
    constexpr int lifeCount = 1;
    Connection::sendRequestsToFriends(idsOf(chosen), Connection::FRIEND_REQUEST_LIFE, lifeCount);
}

} // namespace hollyfen
