#include "net/Connection.h"

namespace hollyfen {

void Connection::sendRequestsToFriends(const Ids& ids, int, int, OwnedCall<const Ids&> onOk) { onOk(ids); }             // Not built yet.
void Connection::friendRequest(const std::string& friendId, int, int, OwnedCall<const Ids&> onOk) { onOk({friendId}); } // Not built yet.
void Connection::finalizeSendRequestsToFriends(const Ids&, const std::string&, int, int) {}                             // Not built yet.
void Connection::friendRequestSendSeeds(const std::string&, int, int) {}                                                // Not built yet.
void Connection::friendRequestDailyBonus(const std::string&, int, int) {}                                               // Not built yet.
void Connection::acceptRequest(const rt::Value&) {}                                                                     // Not built yet.
void Connection::ask3Moves(const std::string& friendId) { addLock({friendId}, FRIEND_ASK_3_MOVES); }
void Connection::getSocialMail() {}                                      // Not built yet.
void Connection::sendPostingToWall(const std::string&) {}                // Not built yet.
void Connection::useViralHelp(int, OwnedCall<bool>) {}                   // Not built yet.
void Connection::viralActionProgress(const rt::Value&) {}                // Not built yet.
void Connection::viralActionPayOut() {}                                  // Not built yet.
void Connection::sendGiftToFriend(const rt::Value&, const Ids&, OwnedCall<>) {} // Not built yet.
void Connection::openGift(int, OwnedCall<>) {}                           // Not built yet.
void Connection::openFreeCoinsGift(int, OwnedCall<>) {}                  // Not built yet.
void Connection::accept_NY_Gift(int, OwnedCall<>) {}                     // Not built yet.

} // namespace hollyfen
