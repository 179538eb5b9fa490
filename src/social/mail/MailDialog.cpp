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

constexpr int sendLifeRequestType = Connection::FRIEND_REQUEST_SEND_LIFE;

// In spite of its name, `request_id` is the kind of letter.
bool containsLife(const Letter& letter) { return letter.request_id == sendLifeRequestType; }
bool asksForLife(const Letter& letter) { return letter.request_id == Connection::FRIEND_REQUEST_LIFE; }

// Friends can send lives to the player. Returns true if the player can accept another life. Lives that were accepted a moment ago
// also count, although the server has not added them yet. Otherwise, quick taps could exceed the maximum.
bool hasRoomForLife() {
    return !Main::getHasVipOrMaxLife() &&
           Main::player.life + UserMail::unconfirmedLetterCount(sendLifeRequestType) < Main::player.max_life;
}

// Sends a life to a friend who has asked for one. Thanks a friend who has sent a life, if the player has already sent a life to
// this friend.
void replyTo(const Letter& letter) {
    constexpr int count = 1;
    const bool hasSentLife = FriendsLock::instance().isLocked(letter.user_id, sendLifeRequestType);
    if (asksForLife(letter))
        Connection::friendRequest(letter.user_id, sendLifeRequestType, count);
    else if (containsLife(letter) && hasSentLife)
        Connection::friendRequest(letter.user_id, Connection::FRIEND_SEND_LIFE_THANKS, count);
}

// Returns a different name for the row of each letter. A friend may send several equal letters, so each of them gets one more
// plus sign than the previous one.
std::vector<std::string> rowNamesOf(const std::vector<Letter>& letters) {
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
        SingleDialog::show();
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
    SingleDialog::onShowCompleteHandler();
    showMail(); // closes the window if the mail has become empty during the opening animation
}

void MailDialog::showMail() {
    if (isClosingOrClosed()) return;
    const std::vector<Gift> gifts = GiftManager::instance().gifts();
    const std::vector<Letter> letters = UserMail::unacceptedLetters();
    std::vector<std::string> rowNames; // the gifts come first, then the letters
    for (const Gift& gift : gifts) rowNames.push_back(fmt::format("gift_{}", gift.r_id));
    for (const std::string& name : rowNamesOf(letters)) rowNames.push_back(name);
    showRows(rowNames,
             [&](std::size_t i) { return i < gifts.size() ? createRow(gifts[i]) : createRow(letters[i - gifts.size()]); });
    for (std::size_t i = 0; i < gifts.size(); ++i) {
        const bool isAlreadyOpened = openedGiftIds_.contains(gifts[i].r_id);
        static_cast<MailRow&>(*rows()[i]).getChild<Button>("btnAccept").setDisabled(isAlreadyOpened);
    }
    if (rowNames.empty() && currentState() == SHOWED) hide();
}

rt::DisplayPtr MailDialog::createRow(const Letter& letter) {
    const auto row = rt::make<MailRow>(letter);
    row->onPress("btnAccept", [this, letter, row = row.get()] {
        if (!tryToAccept(letter)) return;
        row->removeAndDispose(); // removes exactly this row, because the friend may have sent a second, equal letter
        notifyMailChanged();     // updates the rest of this window, and the buttons on the map
    });
    return row;
}

rt::DisplayPtr MailDialog::createRow(const Gift& gift) {
    const auto row = rt::make<MailRow>(gift);
    row->onPress("btnAccept", [this, gift] {
        if (isClosingOrClosed() || !NetworkChecker::getInstance().networkAvailable()) return;
        if (openedGiftIds_.contains(gift.r_id)) return;
        openedGiftIds_.insert(gift.r_id);
        showMail(); // disables the button
        const auto failed = [this, gift] {
            openedGiftIds_.erase(gift.r_id);
            showMail();
            NetworkChecker::showNoNetwork();
        };
        GiftManager::instance().openGift(gift, [] { SoundManager::playSound(MSound::GET_BOOST); }, {this, failed});
    });
    return row;
}

bool MailDialog::tryToAccept(const Letter& letter) {
    if (isClosingOrClosed() || !NetworkChecker::getInstance().networkAvailable()) return false;
    if (containsLife(letter)) {
        if (!hasRoomForLife()) {
            NotificationToaster::getInstance().show(LangManager::get("cant_get_gift"), NotificationToaster::CROSS_MARK);
            return false;
        }
        SoundManager::playSound(MSound::GET_BOOST);
    }
    UserMail::accept(letter, {rt::permanentOwner(), [letter] { replyTo(letter); }});
    return true;
}

} // namespace hollyfen
