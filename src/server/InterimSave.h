#pragma once

#include "server/KnownSave.h"

#include <string>

namespace hollyfen {

// A temporary save, which starts as a beginner's. It is used for a social network until the game server has answered the first
// login on this device, and for a guest whose own save could not be read. It must not be sent to any server: the server would
// take it for the player's newest state, although the player may have come much further on another device. Once the account is
// known, everything that was played on this save is added to it.
class InterimSave {
public:
    static void begin(rt::Value save);
    static bool is(const rt::Value& save);
    // Handles the answer to a login. If the answer is valid, the save is no longer temporary. Then the function returns the
    // beginner's state with which the player started here, so that the changes since then can be added to the account. Otherwise
    // it returns an empty object.
    static KnownSave end(rt::Value save, const rt::Value& answer);

    static inline std::string loginEndedOn; // network of the last login that has ended; empty while a login is running
};

} // namespace hollyfen
