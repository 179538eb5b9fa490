#include "server/Connection.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Random.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

constexpr int any = -1;

// What the friends read, and what the player is told. The first row that fits counts.
struct Message {
    int requestType, value;
    const char* text;
    const char* toast = nullptr;
};
constexpr Message messages[] = {
    {Connection::FRIEND_REQUEST_UNLOCK, any, "post_unlock"},
    {Connection::FRIEND_REQUEST_SEND_LIFE, any, "post_send_life", "life_sent"},
    {Connection::FRIEND_REQUEST_ASK, ShopListItems::LIFE, "post_simple_ask_life", "life_ask"},
    {Connection::FRIEND_REQUEST_ASK, any, "post_get_booster"},
    {Connection::FRIEND_REQUEST_LIFE, any, "post_simple_ask_life", "life_ask"},
    {Connection::FRIEND_REQUEST_SEND, ShopListItems::SEEDS, "post_send_seeds"},
    {Connection::FRIEND_REQUEST_SEND, any, "post_send_booster"},
    {Connection::FRIEND_REQUEST_SEND_GIFT, any, "post_send_gift"},
    {Connection::FRIEND_REQUEST_INVITE, any, "post_invite"},
};

// One of the thirteen for a friend who is stuck.
std::string helpText() { return "post_invite_" + std::to_string(std::lround(12 * rt::looks().unit() + 1)); }

void tellFriends(const std::string& textKey, const Connection::Ids& ids) {
    if (textKey.empty() || !PellSocApi::api) return;
    const SocApiUserPtr& player = PellSocApi::socApiUser();
    PellSocApi::api->sendRequest(LangManager::getText(textKey, player ? player->nameSurname() : ""), ids,
                                 [](const Connection::Ids& told) { Log::i("[Connection] tellFriends ::", told.size()); });
}

} // namespace

void Connection::sendRequestsToFriends(const Ids& ids, int requestType, int value, OwnedCall<const Ids&> onOk) {
    Log::i("[Connection] sendRequestsToFriends ::", ids.size(), requestType, value);
    const auto message = std::ranges::find_if(messages, [&](const Message& each) {
        return each.requestType == requestType && (each.value == any || each.value == value);
    });
    const bool known = message != std::end(messages);
    const std::string text = requestType == FRIEND_HELP_JAMMED ? helpText() : known ? message->text : "";
    if (known && message->toast)
        NotificationToaster::getInstance().show(LangManager::getText(message->toast), NotificationToaster::CHECK_MARK, false,
                                                message->toast);

    if (requestType == FRIEND_REQUEST_LIFE) PellSocApi::fbAction(FBAction::ASK_A_LIFE, rt::Value::record());

    finalizeSendRequestsToFriends(ids, text, requestType, value);
    onOk(ids);
    tellFriends(text, ids);
}

void Connection::friendRequest(const std::string& friendId, int requestType, int value, OwnedCall<const Ids&> onOk) {
    rt::guarded("friend request", [&] { sendRequestsToFriends({friendId}, requestType, value, onOk); });
}

void Connection::finalizeSendRequestsToFriends(const Ids& ids, const std::string& messageKey, int requestType, int value) {
    sendCommand(
        COMMAND_REQUEST_FRIENDS, &Connection::parseResponse,
        rt::Value::record({{"uids", joined(ids)}, {"message", messageKey}, {"request_id", requestType}, {"value", value}}));
    for (const std::string& id : ids) FriendsLock::instance().addToLock(id, requestType);
    LevelLoadingPanel::getInstance().hideWithoutCook();
}

void Connection::friendRequestSendSeeds(const std::string& friendId, int requestType, int value) {
    if (requestType == FRIEND_REQUEST_SEND_LIFE) tellFriends("post_send_life", {friendId});
    if (requestType == FRIEND_REQUEST_SEND && value == ShopListItems::SEEDS) tellFriends("post_send_seeds", {friendId});
    FriendsLock::instance().addToLock(friendId, requestType);
    Display::dispEvent(GuiEvent::UI_UPDATE_FRIENDS, friendId);
    friendRequestDailyBonus(friendId, requestType, value);
}

void Connection::friendRequestDailyBonus(const std::string& friendId, int requestType, int value) {
    sendCommand(COMMAND_REQUEST_FRIEND, &Connection::parseResponse,
                rt::Value::record({{"friend_id", friendId}, {"request_id", requestType}, {"value", value}}));
}

void Connection::acceptRequest(const rt::Value& mail) {
    QuestManager::instance().trackProgress(QuestEvent::RECEIVE_LIFE, 1);
    sendCommand(
        COMMAND_ACCEPT, &Connection::parseResponse,
        rt::Value::record({{"friend_id", mail["user_id"]}, {"request_id", mail["request_id"]}, {"value", mail["value"]}}));
}

void Connection::ask3Moves(const std::string& friendId) { addLock({friendId}, FRIEND_ASK_3_MOVES); }

void Connection::getSocialMail() {}                                             // Not built yet.
void Connection::sendPostingToWall(const std::string&) {}                       // Not built yet.
void Connection::useViralHelp(int, OwnedCall<bool>) {}                          // Not built yet.
void Connection::viralActionProgress(const rt::Value&) {}                       // Not built yet.
void Connection::viralActionPayOut() {}                                         // Not built yet.
void Connection::sendGiftToFriend(const rt::Value&, const Ids&, OwnedCall<>) {} // Not built yet.
void Connection::openGift(int, OwnedCall<>) {}                                  // Not built yet.
void Connection::openFreeCoinsGift(int, OwnedCall<>) {}                         // Not built yet.
void Connection::accept_NY_Gift(int, OwnedCall<>) {}                            // Not built yet.

} // namespace hollyfen
