#include "server/Connection.h"

#include "analytics/PellStatistics.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/data/Random.h"
#include "server/NetworkChecker.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

constexpr int anyValue = -1;

// The texts for a request: `friendTextKey` for the friends and `toastTextKey` for the player. The first matching row of
// `requestMessages` is used. For FRIEND_REQUEST_ASK and FRIEND_REQUEST_SEND, `value` is the id of the item.
struct RequestMessage {
    int requestType, value;
    const char* friendTextKey;
    const char* toastTextKey = nullptr;
};
constexpr RequestMessage requestMessages[] = {
    {Connection::FRIEND_REQUEST_UNLOCK, anyValue, "post_unlock"_text},
    {Connection::FRIEND_REQUEST_SEND_LIFE, anyValue, "post_send_life"_text, "life_sent"_text},
    {Connection::FRIEND_REQUEST_ASK, ShopListItems::LIFE, "post_simple_ask_life"_text, "life_ask"_text},
    {Connection::FRIEND_REQUEST_ASK, anyValue, "post_get_booster"_text},
    {Connection::FRIEND_REQUEST_LIFE, anyValue, "post_simple_ask_life"_text, "life_ask"_text},
    {Connection::FRIEND_REQUEST_SEND, ShopListItems::SEEDS, "post_send_seeds"_text},
    {Connection::FRIEND_REQUEST_SEND, anyValue, "post_send_booster"_text},
    {Connection::FRIEND_REQUEST_SEND_GIFT, anyValue, "post_send_gift"_text},
};

// For these requests, the game server gets no text. So they are missing in `requestMessages`, and this function returns the key
// of the text that friends see in the social network.
const char* socialNetworkTextKey(int requestType) {
    if (requestType == Connection::FRIEND_REQUEST_INVITE) return "trythisapp"_text;
    if (requestType == Connection::FRIEND_SEND_LIFE_THANKS) return "ny_thanks_request"_text;
    return "";
}

// Returns the key of a random text for a friend who is stuck on a level. There are 13 such texts.
std::string randomHelpTextKey() {
    return "post_invite_"_text + std::to_string(std::lround(12 * rt::visualRandom().fraction() + 1));
}

void showToast(const char* textKey) {
    NotificationToaster::getInstance().show(LangManager::getText(textKey), NotificationToaster::CHECK_MARK,
                                            NotificationToaster::IfBusy::Drop, textKey);
}

// Sends a message to friends in the social network.
void tellFriends(const std::string& textKey, const Connection::Ids& ids) {
    if (textKey.empty() || !PellSocApi::api) return;
    const SocApiUserPtr& player = PellSocApi::socApiUser();
    PellSocApi::api->sendRequest(LangManager::getText(textKey, player ? player->nameSurname() : ""), ids,
                                 [](const Connection::Ids& told) { Log::i("[Connection] tellFriends ::", told.size()); });
}

// Returns a handler that passes the server's answer to `parseResponse`. If the answer contains a gift, `parseResponse` calls the
// callback that is stored in `slot`, a member of `Connection`. So `slot` contains `callback` only while this answer is parsed.
auto answerHandler(OwnedCallback<>& slot, OwnedCallback<> callback) {
    return [&slot, callback](const rt::Value& answer) {
        slot = callback;
        Connection::parseResponse(answer);
        slot = {};
    };
}

} // namespace

void Connection::sendRequestsToFriends(const Ids& ids, int requestType, int value, OwnedCallback<const Ids&> onOk) {
    Log::i("[Connection] sendRequestsToFriends ::", ids.size(), requestType, value);
    std::string friendTextKey;          // text for the friends, in the game's mail and in the social network
    const char* toastTextKey = nullptr; // text for the player
    const auto message = std::ranges::find_if(requestMessages, [&](const RequestMessage& each) {
        return each.requestType == requestType && (each.value == anyValue || each.value == value);
    });
    if (message != std::end(requestMessages)) {
        friendTextKey = message->friendTextKey;
        toastTextKey = message->toastTextKey;
    }
    if (requestType == FRIEND_HELP_JAMMED) friendTextKey = randomHelpTextKey();

    const auto onAnswered = [ids, requestType, friendTextKey, toastTextKey, onOk] {
        if (toastTextKey) showToast(toastTextKey);
        if (requestType == FRIEND_REQUEST_LIFE) PellSocApi::fbAction(FBAction::ASK_A_LIFE, rt::Value::record());
        onOk(ids);
        // The game server gets no text for invitations and thanks. These requests only have a text for the social network.
        const std::string textKey = friendTextKey.empty() ? socialNetworkTextKey(requestType) : friendTextKey;
        // The social networks OK and Mail.ru send a message to only one friend, so send each invitation separately. Other
        // requests do not need this, because all friends also get these requests as mail in the game.
        const bool mustSendSeparately = requestType == FRIEND_REQUEST_INVITE && (PellSocApi::isOK() || PellSocApi::isMM());
        if (mustSendSeparately)
            for (const std::string& id : ids) tellFriends(textKey, {id});
        else
            tellFriends(textKey, ids);
    };
    finalizeSendRequestsToFriends(ids, friendTextKey, requestType, value, {rt::permanentOwner(), onAnswered});
}

void Connection::friendRequest(const std::string& friendId, int requestType, int value, OwnedCallback<const Ids&> onOk) {
    try {
        sendRequestsToFriends({friendId}, requestType, value, onOk);
    } catch (const std::exception& error) {
        Log::e("FriendRequest ERROR :", error);
    }
}

void Connection::finalizeSendRequestsToFriends(const Ids& ids, const std::string& messageKey, int requestType, int value,
                                               OwnedCallback<> onAnswered) {
    // While a friend is locked, the player cannot send the same request to this friend again.
    for (const std::string& id : ids) FriendsLock::instance().addToLock(id, requestType);
    const auto applyAnswer = [onAnswered](const rt::Value& answer) {
        parseResponse(answer);
        onAnswered();
    };
    const auto failed = [ids, requestType] {
        for (const std::string& id : ids) FriendsLock::instance().removeFromLock(id, requestType);
        NetworkChecker::showNoNetwork();
    };
    sendCommand(
        COMMAND_REQUEST_FRIENDS,
        rt::Value::record({{"uids", joinIds(ids)}, {"message", messageKey}, {"request_id", requestType}, {"value", value}}),
        {.onAnswer = applyAnswer, .onFailed = failed});
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner that `TopFriendsPanel` shows
}

void Connection::friendRequestSendSeeds(const std::string& friendId, int requestType, int value) {
    if (requestType == FRIEND_REQUEST_SEND_LIFE) tellFriends("post_send_life"_text, {friendId});
    if (requestType == FRIEND_REQUEST_SEND && value == ShopListItems::SEEDS) tellFriends("post_send_seeds"_text, {friendId});
    FriendsLock::instance().addToLock(friendId, requestType);
    Display::dispEvent(GuiEvent::UI_UPDATE_FRIENDS, friendId);
    friendRequestDailyBonus(friendId, requestType, value);
}

void Connection::friendRequestDailyBonus(const std::string& friendId, int requestType, int value) {
    sendCommand(COMMAND_REQUEST_FRIEND,
                rt::Value::record({{"friend_id", friendId}, {"request_id", requestType}, {"value", value}}));
}

void Connection::acceptRequest(const rt::Value& mail, OwnedCallback<bool> onEnded) {
    constexpr bool hasAnswer = true, hasNoAnswer = false;
    const auto answered = [onEnded](const rt::Value& answer) {
        // Count the quest progress only after an answer. Without an answer, the player can accept the same request again.
        QuestManager::instance().trackProgress(QuestEvent::RECEIVE_LIFE, 1);
        onEnded(hasAnswer);
        parseResponse(answer);
    };
    sendCommand(
        COMMAND_ACCEPT,
        rt::Value::record({{"friend_id", mail["user_id"]}, {"request_id", mail["request_id"]}, {"value", mail["value"]}}),
        {.onAnswer = answered, .onRefused = [onEnded] { onEnded(hasAnswer); }, .onFailed = [onEnded] { onEnded(hasNoAnswer); }});
}

void Connection::askFriendFor3Moves(const std::string& friendId) { addLock({friendId}, FRIEND_ASK_3_MOVES); }

void Connection::getSocialMail() {
    if (isOnline() && !PellSocApi::isNO()) sendCommand(COMMAND_CHECK_MAIL_IN);
}

void Connection::sendPostingToWall(const std::string& name) {
    sendCommand(COMMAND_POSTING_TO_WALL, rt::Value::record({{"post_name", name}}));
}

// -- rewards for tasks in the social network, such as asking friends for help

void Connection::useViralHelp(int level, OwnedCallback<bool> callback) {
    useViralHelpCall_ = std::move(callback);
    sendCommand(COMMAND_V_HELP, rt::Value::record({{"level", level}}), {.onFailed = &NetworkChecker::showNoNetwork});
}

// A "viral action" is such a task. The first function reports a step of the task, and the second one asks for the reward.
void Connection::viralActionProgress(const rt::Value& step) { sendCommand(COMMAND_V_ACTION, step); }
void Connection::viralActionPayOut() { sendCommand(COMMAND_V_ACTION_PAY_OUT); }

// -- gifts

void Connection::sendGiftToFriend(const rt::Value& gift, const Ids& ids, OwnedCallback<> callback) {
    PellStatistics::trackPayment(gift["price"].integer(), 1, Main::player.level(), false, gift["id"].integer());
    sendCommand(COMMAND_BUY_GIFT, rt::Value::record({{"gift_id", gift["id"]}, {"uids", joinIds(ids)}}),
                {.onAnswer = answerHandler(buyGiftCallback_, callback)});
}

void Connection::openGift(int id, OwnedCallback<> callback, OwnedCallback<> failed) {
    sendCommand(COMMAND_OPEN_GIFT, rt::Value::record({{"r_id", id}}),
                {.onAnswer = answerHandler(openGiftCall_, callback), .onFailed = failed});
}

void Connection::openFreeCoinsGift(int id, OwnedCallback<> callback, OwnedCallback<> failed) {
    const rt::Value gift = rt::Value::record({{"r_id", id}});
    const auto opened = [gift, parseGift = answerHandler(openGiftCall_, callback)](const rt::Value& answer) {
        parseGift(answer);
        if (!answer["error"].exists()) sendCommand(COMMAND_ACCEPT_FREE_COIN_GIFT, gift);
    };
    sendCommand(COMMAND_OPEN_GIFT, gift, {.onAnswer = opened, .onFailed = failed});
}

void Connection::accept_NY_Gift(int id, OwnedCallback<> callback) {
    sendCommand(COMMAND_ACCEPT_NY_GIFT, rt::Value::record({{"r_id", id}}),
                {.onAnswer = answerHandler(openNYGiftCall_, callback)});
}

} // namespace hollyfen
