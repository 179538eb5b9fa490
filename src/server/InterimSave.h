#pragma once

#include "server/KnownSave.h"

#include <string>

namespace hollyfen {

// A temporary save, which starts like the save of a new player. The player gets a temporary save on a social network until the
// game server has answered the first login on this device. A guest gets a temporary save if the guest's own save could not be
// read.
//
// The servers must never store a temporary save as the player's newest save, because the player may have come much further on
// another device. When the game server has sent the account's data, the game adds to the account everything that the player has
// won and spent on the temporary save.
class InterimSave {
public:
    // Marks `save` as temporary.
    static void begin(rt::Value save);
    static bool is(const rt::Value& save);
    // Must be called with the answer to a login. If the answer is valid, `save` is no longer temporary, and the function returns
    // the data of a new player. This is the data with which the temporary save began, so that all later changes can be added to
    // the account. If the answer is not valid, the function returns an empty object.
    static KnownSave end(rt::Value save, const rt::Value& answer);

    // Code of the social network on which the last login has ended. Empty while a login is running.
    static inline std::string loginEndedOn;
};

} // namespace hollyfen
