#include "social/mail/UserMail.h"

#include "base/log/Log.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "social/FriendsManager.h"
#include "social/mail/GiftManager.h"
#include "social/mail/MailDialog.h"

#include <algorithm>

namespace hollyfen {
namespace {

// Reads the game server's list of letters. A letter is a message from a friend, for example with a life or a request for help.
// Leaves out invalid entries.
std::vector<Letter> readLetters(const rt::Value& list) {
    std::vector<Letter> letters;
    for (const rt::Value& entry : list.items()) {
        // `user_id` is the sender's id. In spite of its name, `request_id` is the kind of letter.
        const Letter letter{entry["user_id"].text(), entry["request_id"].integer(), entry["value"].integer()};
        if (letter.user_id.empty() || letter.request_id <= 0)
            Log::w("[UserMail] read :: ignored an invalid letter");
        else
            letters.push_back(letter);
    }
    return letters;
}

void removeOne(std::vector<Letter>& letters, const Letter& letter) {
    if (const auto found = std::ranges::find(letters, letter); found != letters.end()) letters.erase(found);
}

} // namespace

void UserMail::setInMail(const rt::Value& list) {
    receivedMail_ = readLetters(list);
    MailDialog::notifyMailChanged();
}

void UserMail::removeAll() {
    receivedMail_ = acceptedMail_ = {};
    MailDialog::notifyMailChanged();
}

std::vector<Letter> UserMail::unacceptedLetters() {
    std::vector<Letter> letters = receivedMail_;
    for (const Letter& letter : acceptedMail_) removeOne(letters, letter);
    std::erase_if(letters,
                  [](const Letter& each) { return !FriendsManager::instance().allFriendsHash().contains(each.user_id); });
    return letters;
}

// In spite of its name, returns the number of letters and gifts.
int UserMail::hasMail() { return int(unacceptedLetters().size() + GiftManager::instance().gifts().size()); }

// Called when the player accepts a letter from a friend, for example to get a life. Tells the game server. When the server has
// answered, calls `accepted`.
void UserMail::accept(const Letter& letter, OwnedCallback<> accepted) {
    // Until the server answers, the letter is in both lists: `receivedMail_` and `acceptedMail_`. The mail window does not
    // show it during this time.
    acceptedMail_.push_back(letter);

    const auto onResult = [letter, accepted](bool hasServerAnswered) {
        removeOne(acceptedMail_, letter);

        // After an answer, the letter is done.
        if (hasServerAnswered) {
            removeOne(receivedMail_, letter);
            return accepted();
        }

        // Without an answer, the player has not received the content. So the mail window shows the letter again.
        MailDialog::notifyMailChanged();
        NetworkChecker::showNoNetwork();
    };

    Connection::acceptRequest(
        rt::Value::record({{"user_id", letter.user_id}, {"request_id", letter.request_id}, {"value", letter.value}}),
        {rt::permanentCallbackOwner(), onResult});
}

int UserMail::unconfirmedLetterCount(int requestType) {
    return int(std::ranges::count(acceptedMail_, requestType, &Letter::request_id));
}

void UserMail::removeByRequestType(int requestType) {
    std::erase_if(receivedMail_, [requestType](const Letter& letter) { return letter.request_id == requestType; });
}

} // namespace hollyfen
