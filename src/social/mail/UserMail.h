#pragma once

#include "base/OwnedCallback.h"
#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// A message that a friend has sent to the player, for example a life or a request for help. A friend may send several equal
// letters.
struct Letter {
    std::string user_id; // the sender's id
    // `request_id`: the kind of letter, one of the constants FRIEND_... in ServerCommands
    // `value`: depends on the kind of letter, for example the id of a booster
    int request_id = 0, value = 0;
    bool operator==(const Letter&) const = default;
};

// The letters that friends have sent to the player. They are stored on the game server. Each list from the server replaces the
// previous list.
class UserMail {
public:
    static void setInMail(const rt::Value& list);
    static void removeAll(); // must be called when the player logs in or out

    static std::vector<Letter> unacceptedLetters();
    static int hasMail(); // returns the number of letters and gifts

    // Accepts the letter and reports this to the server. After this call, unacceptedLetters() does not return the letter. If the
    // server does not answer, unacceptedLetters() returns the letter again.
    static void accept(const Letter& letter, OwnedCallback<> accepted = {});
    // Returns the number of letters of this kind that the player has accepted but the server has not yet confirmed.
    static int unconfirmedLetterCount(int requestType);
    static void removeByRequestType(int requestType);

private:
    static inline std::vector<Letter> receivedMail_, acceptedMail_;
};

} // namespace hollyfen
