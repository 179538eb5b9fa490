#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// A request between two friends. One may send the same twice.
struct Letter {
    std::string user_id; // of the sender
    int request_id = 0, value = 0;
    bool operator==(const Letter&) const = default;
};

// The requests that lie at the game server. Each list that it sends takes the place of the last.
class UserMail {
public:
    static void setInMail(const rt::Value& list);
    static void forget(); // the player leaves his network

    static std::vector<Letter> requests(); // of known friends, and not accepted yet
    static int hasMail();                  // those and the gifts

    // It is out of the mail from now on, whatever older answers still list. It comes back when the server cannot be reached.
    static void accept(const Letter& letter, OwnedCall<> accepted = {});
    static int beingAccepted(int requestType);
    static void remove(int requestType);

private:
    static inline std::vector<Letter> in_, accepted_;
};

} // namespace hollyfen
