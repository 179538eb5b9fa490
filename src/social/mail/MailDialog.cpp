#include "social/mail/MailDialog.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "base/sound/SoundManager.h"
#include "map/MainPanel.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "social/FriendsLock.h"
#include "social/mail/GiftManager.h"
#include "social/mail/MailRow.h"
#include "social/mail/UserMail.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>
#include <fmt/format.h>

namespace hollyfen {
namespace {

constexpr int lifeGiftType = Connection::FRIEND_REQUEST_SEND_LIFE;

// In spite of its name, `request_id` is the kind of letter.
bool isLifeFromFriend(const Letter& letter) { return letter.request_id == lifeGiftType; }
bool asksForLife(const Letter& letter) { return letter.request_id == Connection::FRIEND_REQUEST_LIFE; }

// Friends can send lives to the player. Returns true if the player can accept another life. Lives that were accepted a moment ago
// also count, although the server has not added them yet. Otherwise, quick taps could exceed the maximum.
bool canReceiveLife() {
    return !Main::getHasVipOrMaxLife() &&
           Main::player.life + UserMail::unconfirmedLetterCount(lifeGiftType) < Main::player.max_life;
}

// Sends a life to a friend who has asked for one. Thanks a friend who has sent a life, if the player has already sent a life to
// this friend.
void replyTo(const Letter& letter) {
    constexpr int count = 1;
    const bool hasSentLife = FriendsLock::instance().isLocked(letter.user_id, lifeGiftType);
    if (asksForLife(letter))
        Connection::friendRequest(letter.user_id, lifeGiftType, count);
    else if (isLifeFromFriend(letter) && hasSentLife)
        Connection::friendRequest(letter.user_id, Connection::FRIEND_SEND_LIFE_THANKS, count);
}

// Returns a name for the row of each letter in the mail window. Each row needs its own name, but a friend may send several equal
// letters. So the second equal letter gets a plus sign, the third one gets two, and so on. Example: "mail_100001_6_1" and
// "mail_100001_6_1+".
std::vector<std::string> uniqueRowNames(const std::vector<Letter>& letters) {
    std::vector<std::string> names;
    for (auto letter = letters.begin(); letter != letters.end(); ++letter) {
        const auto equalLettersBefore = std::count(letters.begin(), letter, *letter);
        names.push_back(fmt::format("mail_{}_{}_{}{}", letter->user_id, letter->request_id, letter->value,
                                    std::string(std::size_t(equalLettersBefore), '+')));
    }
    return names;
}

} // namespace

void MailDialog::notifyMailChanged() {
    if (isOpen()) existingInstance()->dispatch(MAIL_CHANGED);
    if (MainPanel::instance) MainPanel::instance->updateButtons();
}

void MailDialog::removeMailsByRequestId(int requestType) {
    UserMail::removeByRequestType(requestType);
    notifyMailChanged();
}

void MailDialog::show() {
    if (UserMail::hasMail() > 0)
        SingletonDialog::show();
    else
        destruct();
}

void MailDialog::fillLayout() {
    setTextOf("header", LangManager::get("mail_title"));
    setTextOf("desc_text", LangManager::get("mail_desc"));
    on(MAIL_CHANGED, this, &MailDialog::showMail);
    showMail();
}

void MailDialog::onShowCompleteHandler() {
    SingletonDialog::onShowCompleteHandler();
    showMail(); // closes the window if the mail has become empty during the opening animation
}

// Shows the player's mail: gifts, and letters from friends. Called when the window opens, and whenever the mail has changed.
void MailDialog::showMail() {
    if (isClosingOrClosed()) return;

    // Each row of the list needs its own name. The gifts come first, then the letters.
    const std::vector<Gift> gifts = GiftManager::instance().gifts();
    const std::vector<Letter> letters = UserMail::unacceptedLetters();
    std::vector<std::string> rowNames;
    for (const Gift& gift : gifts) rowNames.push_back(fmt::format("gift_{}", gift.r_id)); // `r_id` is the gift's id
    for (const std::string& name : uniqueRowNames(letters)) rowNames.push_back(name);

    // showRows() keeps the rows that already exist, and calls the function below to create the missing rows.
    showRows(rowNames,
             [&](std::size_t i) { return i < gifts.size() ? createRow(gifts[i]) : createRow(letters[i - gifts.size()]); });

    // The player can open each gift only once. So disable the button of a gift that they have already opened.
    for (std::size_t i = 0; i < gifts.size(); ++i) {
        const bool isAlreadyOpened = openedGiftIds_.contains(gifts[i].r_id);
        static_cast<MailRow&>(*rows()[i]).getChild<Button>("btnAccept").setDisabled(isAlreadyOpened);
    }

    // Close the window if no mail is left. While the window is still opening, do nothing. This function is called again
    // afterwards.
    if (rowNames.empty() && currentState() == SHOWED) hide();
}

// Creates the row for a letter from a friend. It has a button with which the player accepts the letter, for example to get a
// life.
rt::DisplayObjectPtr MailDialog::createRow(const Letter& letter) {
    const auto row = rt::make<MailRow>(letter);
    row->onPress("btnAccept", [this, letter, row = row.get()] {
        if (!tryToAccept(letter)) return;
        row->removeAndDispose(); // removes exactly this row, because the friend may have sent a second, equal letter
        notifyMailChanged();     // updates the rest of this window, and the buttons on the map
    });
    return row;
}

// Creates the row for a gift. It has a button with which the player opens the gift.
rt::DisplayObjectPtr MailDialog::createRow(const Gift& gift) {
    const auto row = rt::make<MailRow>(gift);
    row->onPress("btnAccept", [this, gift] {
        if (isClosingOrClosed() || !NetworkChecker::getInstance().networkAvailable()) return;
        if (openedGiftIds_.contains(gift.r_id)) return;

        // Remember that the player has opened this gift. showMail() then disables the button.
        openedGiftIds_.insert(gift.r_id);
        showMail();

        // If the game server does not answer, the player can try again.
        const auto failed = [this, gift] {
            openedGiftIds_.erase(gift.r_id);
            showMail();
            NetworkChecker::showNoNetwork();
        };

        // Ask the game server for the gift's content. When it arrives, play a sound. GiftManager shows the content in another
        // window.
        GiftManager::instance().openGift(gift, [] { SoundManager::playSound(MSound::GET_BOOST); }, {this, failed});
    });
    return row;
}

// Called when the player presses the button of a letter from a friend. Accepts the letter. If this is not possible at the moment,
// tells the player the reason and returns false.
bool MailDialog::tryToAccept(const Letter& letter) {
    // Without a connection, networkAvailable() shows a message.
    if (isClosingOrClosed() || !NetworkChecker::getInstance().networkAvailable()) return false;

    // If the friend has sent a life, the player must have room for another life.
    if (isLifeFromFriend(letter)) {
        if (!canReceiveLife()) {
            NotificationToaster::getInstance().show(LangManager::get("cant_get_gift"), NotificationToaster::CROSS_MARK);
            return false;
        }
        SoundManager::playSound(MSound::GET_BOOST);
    }

    // Tell the game server. When it has answered, reply to the friend. For example, send a life if the friend has asked for one.
    UserMail::accept(letter, {rt::permanentCallbackOwner(), [letter] { replyTo(letter); }});
    return true;
}

} // namespace hollyfen
