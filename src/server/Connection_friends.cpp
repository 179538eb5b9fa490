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
#include "server/NetworkChecker.h"
#include "social/FriendsHelper.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {
namespace {

// The player sends friends a request, for example for a life. Returns the key of the text that the friends see. The translations
// contain the text for each key. `value` is the id of the item that the player asks for or sends.
std::string friendTextKey(int requestType, int value) {
    switch (requestType) {
    case Connection::FRIEND_REQUEST_UNLOCK: return "post_unlock"_text; // asks for help to open the next location on the map
    case Connection::FRIEND_REQUEST_LIFE: return "post_simple_ask_life"_text;
    case Connection::FRIEND_REQUEST_ASK: // asks for a life or a booster
        return value == ShopListItems::LIFE ? "post_simple_ask_life"_text : "post_get_booster"_text;
    case Connection::FRIEND_REQUEST_SEND_LIFE: return "post_send_life"_text;
    case Connection::FRIEND_REQUEST_SEND: // sends gold ("seeds") or a booster
        return value == ShopListItems::SEEDS ? "post_send_seeds"_text : "post_send_booster"_text;
    case Connection::FRIEND_REQUEST_SEND_GIFT: return "post_send_gift"_text;
    case Connection::FRIEND_HELP_JAMMED: return FriendsHelper::randomMessageKey(); // helps a friend who is stuck on a level
    case Connection::FRIEND_REQUEST_INVITE: return "trythisapp"_text;
    case Connection::FRIEND_SEND_LIFE_THANKS: return "ny_thanks_request"_text;
    default: return "";
    }
}

// Returns the key of the message that tells the player that the request was sent. Null: the player sees no message.
const char* toastTextKey(int requestType, int value) {
    if (requestType == Connection::FRIEND_REQUEST_SEND_LIFE) return "life_sent"_text;
    const bool asksForLife = requestType == Connection::FRIEND_REQUEST_LIFE ||
                             (requestType == Connection::FRIEND_REQUEST_ASK && value == ShopListItems::LIFE);
    return asksForLife ? "life_ask"_text : nullptr;
}

// Tells the player that the request was sent.
void showToast(int requestType, int value) {
    const char* const textKey = toastTextKey(requestType, value);
    if (!textKey) return;
    NotificationToaster::getInstance().show(LangManager::getText(textKey), NotificationToaster::CHECK_MARK,
                                            NotificationToaster::IfBusy::KeepOld, textKey);
}

// Sends a message to friends in the social network.
void tellFriends(const std::string& textKey, const Connection::IdList& ids) {
    if (textKey.empty() || !PellSocApi::api) return;
    const SocApiUserPtr& player = PellSocApi::socApiUser();
    PellSocApi::api->sendRequest(LangManager::getText(textKey, player ? player->nameSurname() : ""), ids,
                                 [](const Connection::IdList& told) { Log::i("[Connection] tellFriends ::", told.size()); });
}

// Called when the player asks friends for something, sends them something or invites them to the game. Sends the friends a
// message in the social network.
void sendSocialMessage(const std::string& textKey, const Connection::IdList& ids, int requestType) {
    // The social networks OK and Mail.ru send a message to only one friend. So send each friend a separate invitation. For other
    // requests, one message is enough, because all friends also get these requests as mail in the game.
    const bool mustSendSeparately =
        requestType == Connection::FRIEND_REQUEST_INVITE && (PellSocApi::isOK() || PellSocApi::isMM());
    if (mustSendSeparately)
        for (const std::string& id : ids) tellFriends(textKey, {id});
    else
        tellFriends(textKey, ids);
}

// Sends the player's request to the game server, which passes it on to the friends as mail in the game. `onAnswered` is called
// when the server has answered.
void sendMail(const std::string& textKey, const Connection::IdList& ids, int requestType, int value,
              std::function<void()> onAnswered) {
    // Invitations and thanks have a text only in the social network.
    const bool hasText = requestType != Connection::FRIEND_REQUEST_INVITE && requestType != Connection::FRIEND_SEND_LIFE_THANKS;
    Connection::finalizeSendRequestsToFriends(ids, hasText ? textKey : "", requestType, value,
                                              {rt::permanentCallbackOwner(), std::move(onAnswered)});
}

// Some quests count how often the player has accepted a mail from a friend. In spite of its name, the event RECEIVE_LIFE stands
// for each mail, not only for a life.
void countAcceptedMail() {
    constexpr const char* acceptedMail = QuestEvent::RECEIVE_LIFE;
    QuestManager::instance().trackProgress(acceptedMail, 1);
}

} // namespace

// Called when the player asks friends for something, for example for a life, or sends them something. The friends get this
// request twice: as mail in the game, and as a message in the social network.
// - requestType: the kind of request, for example FRIEND_REQUEST_LIFE
// - value: belongs to the kind of request, for example the id of the item that the player asks for
// - onOk: called when the game server has answered
void Connection::sendRequestsToFriends(const IdList& ids, int requestType, int value, OwnedCallback<const IdList&> onOk) {
    Log::i("[Connection] sendRequestsToFriends ::", ids.size(), requestType, value);
    const std::string textKey = friendTextKey(requestType, value); // selects the text that the friends see

    // Called when the game server has got the mail. The message in the social network follows only then.
    const auto onMailSent = [ids, requestType, value, textKey, onOk] {
        showToast(requestType, value); // tells the player that the request was sent
        // On Facebook, also post that the player asks for a life.
        if (requestType == FRIEND_REQUEST_LIFE) PellSocApi::fbAction(FBAction::ASK_A_LIFE, rt::Value::record());
        onOk(ids);
        sendSocialMessage(textKey, ids, requestType);
    };

    // First send the mail in the game.
    sendMail(textKey, ids, requestType, value, onMailSent);
}

void Connection::friendRequest(const std::string& friendId, int requestType, int value, OwnedCallback<const IdList&> onOk) {
    try {
        sendRequestsToFriends({friendId}, requestType, value, onOk);
    } catch (const std::exception& error) {
        Log::e("FriendRequest ERROR :", error);
    }
}

// Called when the player asks friends for something, or sends them something. Sends this request to the game server, which passes
// it on to the friends as mail in the game.
void Connection::finalizeSendRequestsToFriends(const IdList& ids, const std::string& messageKey, int requestType, int value,
                                               OwnedCallback<> onAnswered) {
    // Lock these friends, so that the player cannot send them the same request again.
    for (const std::string& id : ids) FriendsLock::instance().addToLock(id, requestType);

    // Called when the server has answered.
    const auto applyAnswer = [onAnswered](const rt::Value& answer) {
        parseResponse(answer); // updates the game with the data in the answer
        onAnswered();
    };

    // Called if the server does not answer. The player can then try it again.
    const auto failed = [ids, requestType] {
        for (const std::string& id : ids) FriendsLock::instance().removeLock(id, requestType);
        NetworkChecker::showNoNetwork(); // tells the player that there is no connection
    };

    // Send the request.
    sendCommand(
        COMMAND_REQUEST_FRIENDS,
        rt::Value::record({{"uids", joinIds(ids)}, {"message", messageKey}, {"request_id", requestType}, {"value", value}}),
        {.onAnswer = applyAnswer, .onFailed = failed});

    // Hide the spinner that was shown when the player tapped the button. The player does not have to wait for the answer.
    LevelLoadingPanel::getInstance().hideWithoutCook();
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

// Called when the player accepts a friend's mail in the game, for example a life. Tells the game server, which gives the player
// what the friend has sent. At the end, `onEnded` gets true if the server has answered.
void Connection::acceptRequest(const rt::Value& mail, OwnedCallback<bool> onEnded) {
    constexpr bool hasAnswer = true, hasNoAnswer = false;

    // Called when the server has answered. The answer can contain a new list of the player's mail. So call `onEnded` first, which
    // removes the accepted mail from the old list.
    const auto answered = [onEnded](const rt::Value& answer) {
        countAcceptedMail(); // for the player's quests
        onEnded(hasAnswer);
        parseResponse(answer); // updates the game, for example the number of lives
    };

    // In spite of its name, `request_id` is the kind of mail. `onRefused` is called if the server answers only with the word
    // "error". `onFailed` is called if there is no answer.
    sendCommand(
        COMMAND_ACCEPT,
        rt::Value::record({{"friend_id", mail["user_id"]}, {"request_id", mail["request_id"]}, {"value", mail["value"]}}),
        {.onAnswer = answered, .onRefused = [onEnded] { onEnded(hasAnswer); }, .onFailed = [onEnded] { onEnded(hasNoAnswer); }});
}

void Connection::getSocialMail() {
    if (isOnline() && !PellSocApi::isNO()) sendCommand(COMMAND_CHECK_MAIL_IN);
}

void Connection::sendPostingToWall(const std::string& name) {
    sendCommand(COMMAND_POSTING_TO_WALL, rt::Value::record({{"post_name", name}}));
}

// -- tasks in the social network that bring a reward, such as asking friends for help. The server calls them viral actions.

void Connection::useViralHelp(int level, OwnedCallback<bool> callback) {
    useViralHelpCall_ = std::move(callback);
    sendCommand(COMMAND_V_HELP, rt::Value::record({{"level", level}}), {.onFailed = &NetworkChecker::showNoNetwork});
}

// Reports that the player has done a step of a task in the social network.
void Connection::viralActionProgress(const rt::Value& step) { sendCommand(COMMAND_V_ACTION, step); }
// Asks for the reward for a task in the social network.
void Connection::viralActionPayOut() { sendCommand(COMMAND_V_ACTION_PAY_OUT); }

// -- gifts

// Called when the server has answered a command about gifts. Updates the game with the answer. `callback` waits for this answer,
// and `giftCall` is the variable in which `parseResponse` looks for the callback.
void Connection::applyGiftAnswer(const rt::Value& answer, OwnedCallback<>& giftCall, const OwnedCallback<>& callback) {
    giftCall = callback;
    parseResponse(answer); // calls the callback if the gift was bought or opened
    giftCall = {};         // the answers to other commands must not call it
}

// The player buys a gift for friends, and pays with gold. Calls `onBought` if the server accepts the purchase.
void Connection::sendGiftToFriend(const rt::Value& gift, const IdList& ids, OwnedCallback<> onBought) {
    // Report the purchase to the statistics. They count each attempt, even if the server refuses the purchase.
    constexpr int amount = 1;
    constexpr bool isRealMoney = false;
    PellStatistics::trackPayment(gift["price"].integer(), amount, Main::player.level(), isRealMoney, gift["id"].integer());

    const auto answered = [onBought](const rt::Value& answer) { applyGiftAnswer(answer, buyGiftCallback_, onBought); };
    sendCommand(COMMAND_BUY_GIFT, rt::Value::record({{"gift_id", gift["id"]}, {"uids", joinIds(ids)}}), {.onAnswer = answered});
}

void Connection::openGift(int id, OwnedCallback<> callback, OwnedCallback<> failed) {
    const auto answered = [callback](const rt::Value& answer) { applyGiftAnswer(answer, openGiftCall_, callback); };
    sendCommand(COMMAND_OPEN_GIFT, rt::Value::record({{"r_id", id}}), {.onAnswer = answered, .onFailed = failed});
}

void Connection::openFreeCoinsGift(int id, OwnedCallback<> callback, OwnedCallback<> failed) {
    const rt::Value gift = rt::Value::record({{"r_id", id}});
    const auto answered = [gift, callback](const rt::Value& answer) {
        applyGiftAnswer(answer, openGiftCall_, callback);
        if (!answer["error"].exists()) sendCommand(COMMAND_ACCEPT_FREE_COIN_GIFT, gift);
    };
    sendCommand(COMMAND_OPEN_GIFT, gift, {.onAnswer = answered, .onFailed = failed});
}

void Connection::accept_NY_Gift(int id, OwnedCallback<> callback) {
    const auto answered = [callback](const rt::Value& answer) { applyGiftAnswer(answer, openNYGiftCall_, callback); };
    sendCommand(COMMAND_ACCEPT_NY_GIFT, rt::Value::record({{"r_id", id}}), {.onAnswer = answered});
}

} // namespace hollyfen
