#pragma once

#include "server/KnownSave.h"

#include <string>

namespace hollyfen {

// Marks a save as temporary. After the first login on a device, the player has a temporary save until the game server has sent
// the account's progress. The game then adds to this progress what the player has won and spent with the temporary save.
//
// A server must never store a temporary save, because it would replace the player's real progress.
class TemporarySave {
public:
    // Marks `save` as temporary.
    static void begin(rt::Value save);
    static bool is(const rt::Value& save);
    // Must be called with the answer to a login. If the answer is valid, turns `save` into a normal save, and returns the data of
    // a new player. A temporary save starts with this data, so the difference between this data and `save` is what the player has
    // won and spent since then. If the answer is invalid, returns an empty object.
    static KnownSave end(rt::Value save, const rt::Value& answer);

    // Code of the social network of the last completed or failed login. Empty while a login is running.
    static inline std::string loginEndedOn;
};

} // namespace hollyfen
