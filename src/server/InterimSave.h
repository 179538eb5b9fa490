#pragma once

#include "server/KnownSave.h"

#include <string>

namespace hollyfen {

// Marks a save as temporary. When a player logs in to an account on a new device, only the game server knows the account's
// progress. Until the server has sent this progress, the player plays with a temporary save, which starts like the save of a new
// player. Then the game adds everything that the player has won and spent in the meantime to the account's progress.
//
// A guest gets a temporary save if the guest's own save could not be read.
//
// A server must never store a temporary save, because it would replace the player's real progress.
class InterimSave {
public:
    // Marks `save` as temporary.
    static void begin(rt::Value save);
    static bool is(const rt::Value& save);
    // Must be called with the answer to a login. If the answer is valid, `save` is no longer temporary, and the function returns
    // the data with which the temporary save began. The caller compares `save` with this data to find out what the player has won
    // and spent since then. If the answer is not valid, the function returns an empty object.
    static KnownSave end(rt::Value save, const rt::Value& answer);

    // Code of the social network on which the last login has ended. Empty while a login is running.
    static inline std::string loginEndedOn;
};

} // namespace hollyfen
