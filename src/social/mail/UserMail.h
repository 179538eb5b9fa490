#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// A request that a friend has sent to the player. A friend may send several equal requests.
struct Letter {
    std::string user_id; // the sender's id
    int request_id = 0, value = 0;
    bool operator==(const Letter&) const = default;
};

// The requests from friends. They are stored on the game server, and each list from the server replaces the previous one.
class UserMail {
public:
    static void setInMail(const rt::Value& list);
    static void forget(); // must be called when the player leaves the social network

    static std::vector<Letter> requests(); // requests from known friends that are not accepted yet
    static int hasMail();                  // number of requests and gifts

    // Removes the letter from requests() immediately, even if delayed responses from the server still list it. The letter appears
    // again if the server cannot be reached.
    static void accept(const Letter& letter, OwnedCall<> accepted = {});
    static int beingAccepted(int requestType);
    static void remove(int requestType);

private:
    static inline std::vector<Letter> in_, accepted_;
};

} // namespace hollyfen
