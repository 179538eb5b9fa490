#include "social/mail/MailRow.h"

#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "data/ShopListItems.h"
#include "server/ServerCommands.h"
#include "social/FriendData.h"
#include "social/FriendsManager.h"
#include "social/mail/GiftManager.h"
#include "social/mail/UserMail.h"

#include <algorithm>

namespace hollyfen {
namespace {

using RequestType = ServerCommands;
constexpr int anyValue = -1;
constexpr const char* pictureNames[] = {"life", "no_life", "gold", "gift", "gate", "letter"};

// The texts and the picture for each kind of letter. For each letter, the first entry that matches is used.
constexpr struct {
    int requestType, value;
    MailRow::Wording wording;
} letterKinds[] = {
    {RequestType::FRIEND_REQUEST_LIFE, anyValue, {"mail_asks_life"_text, "button_send"_text, "no_life"}},
    {RequestType::FRIEND_REQUEST_SEND_LIFE, anyValue, {"mail_sends_life"_text, "button_take"_text, "life"}},
    {RequestType::FRIEND_SEND_LIFE_THANKS, anyValue, {"mail_thanks"_text, "button_ok"_text, "letter"}},
    {RequestType::FRIEND_REQUEST_UNLOCK, anyValue, {"mail_asks_unlock"_text, "button_help"_text, "gate"}},
    {RequestType::FRIEND_REQUEST_ASK, ShopListItems::LIFE, {"mail_asks_life"_text, "button_send"_text, "no_life"}},
    {RequestType::FRIEND_REQUEST_ASK, anyValue, {"mail_asks_booster"_text, "button_send"_text, "letter"}},
    {RequestType::FRIEND_REQUEST_SEND, ShopListItems::SEEDS, {"mail_sends_gold"_text, "button_take"_text, "gold"}},
    {RequestType::FRIEND_REQUEST_SEND, anyValue, {"mail_sends_booster"_text, "button_take"_text, "gift"}},
    {RequestType::FRIEND_REQUEST_DAILY, anyValue, {"mail_sends_booster"_text, "button_take"_text, "gift"}},
    {RequestType::FRIEND_BONUS_FOR_LIFE, anyValue, {"mail_sends_gift"_text, "button_take"_text, "gift"}},
    {RequestType::FRIEND_REQUEST_SEND_GIFT, anyValue, {"mail_sends_gift"_text, "button_take"_text, "gift"}},
    {RequestType::FRIEND_HELP_JAMMED, anyValue, {"mail_helps"_text, "button_ok"_text, "letter"}},
    {RequestType::FRIEND_ASK_3_MOVES, anyValue, {"mail_asks_moves"_text, "button_help"_text, "letter"}},
    {anyValue, anyValue, {"mail_greets"_text, "button_ok"_text, "letter"}},
};

const MailRow::Wording& wordingOf(const Letter& letter) {
    const auto matches = [&letter](const auto& kind) {
        const bool hasRequestType = kind.requestType == anyValue || kind.requestType == letter.request_id;
        const bool hasValue = kind.value == anyValue || kind.value == letter.value;
        return hasRequestType && hasValue;
    };
    return std::ranges::find_if(letterKinds, matches)->wording; // the last entry matches every letter
}

// Returns the friend who has sent a letter or gift. If the id belongs to no friend, returns the game itself as the sender.
FriendData senderOf(const std::string& id) {
    const auto& friends = FriendsManager::instance().allFriendsHash();
    if (const auto found = friends.find(id); found != friends.end()) return FriendData(*found->second);
    FriendData game;
    game.firstName = LangManager::get("game_name");
    game.photoUrl = "ORVO_AVA";
    return game;
}

} // namespace

MailRow::MailRow(const std::string& senderId, const Wording& wording)
    : senderName_(senderOf(senderId).firstName), wording_(wording), avatar_(senderOf(senderId).photoUrl) {}

MailRow::MailRow(const Letter& letter) : MailRow(letter.user_id, wordingOf(letter)) {}
MailRow::MailRow(const Gift& gift) : MailRow(gift.user_id, {"mail_sends_gift"_text, "button_open"_text, "gift"}) {}

// Called once, when this row of the mail window was created. Shows who has sent the letter or gift, and what it is about.
void MailRow::onCreated() {
    Container::onCreated(); // creates the parts of the layout, which are used below
    setTextOf("sender", senderName_);
    setTextOf("line", LangManager::get(wording_.messageKey));
    setTextOf("btnAccept", LangManager::get(wording_.buttonKey));

    // The layout contains a picture for each kind of letter. Show only the right one.
    for (const std::string_view name : pictureNames) getChild(name).setVisible(name == wording_.pictureName);
}

void MailRow::setVisible(bool on) {
    Container::setVisible(on);
    if (on) avatar_.showIn(*this);
}

} // namespace hollyfen
