#pragma once

#include "server/KnownServerData.h"

#include <string>

namespace hollyfen {

// A save is temporary if it was newly created although the player may have older progress:
//
// - An account's save is temporary after the first login on a device, until the game server has sent the account's progress. The
//   game then adds to this progress what the player has won and spent with the temporary save.
// - A guest's save is temporary if the guest's older save could not be read.
//
// A server must never store a temporary save, because it would replace the player's real progress.
class TemporarySave {
public:
    static void markAsTemporary(rt::Value save);
    static bool isTemporary(const rt::Value& save);
    // Must be called with the answer to a login. Turns `save` into a normal save.
    //
    // Returns the data of a new player, with which a temporary save normally begins. The caller compares `save` with this data to
    // find what the player has won and spent since then. If the answer is invalid, this function changes nothing and returns an
    // empty object.
    static KnownServerData makePermanent(rt::Value save, const rt::Value& answer);

    // When a login to the game server has ended, successfully or not, the game stores the player's social network here. Empty
    // while a login is running.
    static inline std::string networkOfEndedLogin;
};

} // namespace hollyfen
