#pragma once

#include "server/KnownSave.h"

#include <string>

namespace hollyfen {

// The save of a social network that was begun on this device, until the game server has answered a login for it, and that of a
// guest whose own could not be read. Its player is a beginner, whatever he has reached elsewhere, so it must reach no server:
// they would take it for his newest state. What is played on it is added to the account when that is known.
class InterimSave {
public:
    static void begin(rt::Value save);
    static bool is(const rt::Value& save);
    // Takes the answer to a login. One that tells of the account ends the interim, and the result is the beginner from whom all
    // that was played here counts; after any other it is empty.
    static KnownSave end(rt::Value save, const rt::Value& answer);

    static inline std::string loginEndedOn; // a network; empty while a login is under way
};

} // namespace hollyfen
