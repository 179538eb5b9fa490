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

std::vector<Letter> read(const rt::Value& list) {
    std::vector<Letter> letters;
    for (const rt::Value& entry : list.items()) {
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
    in_ = read(list);
    MailDialog::tellChange();
}

void UserMail::forget() {
    in_ = accepted_ = {};
    MailDialog::tellChange();
}

std::vector<Letter> UserMail::requests() {
    std::vector<Letter> letters = in_;
    for (const Letter& letter : accepted_) removeOne(letters, letter);
    std::erase_if(letters,
                  [](const Letter& each) { return !FriendsManager::instance().allFriendsHash().contains(each.user_id); });
    return letters;
}

int UserMail::hasMail() { return int(requests().size() + GiftManager::instance().gifts().size()); }

void UserMail::accept(const Letter& letter, OwnedCall<> accepted) {
    accepted_.push_back(letter);
    const auto ended = [letter, accepted](bool answered) {
        removeOne(accepted_, letter);
        if (answered) {
            removeOne(in_, letter);
            return accepted();
        }
        MailDialog::tellChange();
        NetworkChecker::showNoNetwork();
    };
    Connection::acceptRequest(
        rt::Value::record({{"user_id", letter.user_id}, {"request_id", letter.request_id}, {"value", letter.value}}),
        {rt::forever(), ended});
}

int UserMail::beingAccepted(int requestType) { return int(std::ranges::count(accepted_, requestType, &Letter::request_id)); }

void UserMail::remove(int requestType) {
    std::erase_if(in_, [requestType](const Letter& letter) { return letter.request_id == requestType; });
}

} // namespace hollyfen
