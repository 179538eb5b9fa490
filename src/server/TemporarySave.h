#pragma once

#include "server/PlayerDataOnServer.h"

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
    static void makePermanent(rt::Value save);
    // Returns the data with which a temporary save begins. Everything else in the save was won since then.
    static PlayerDataOnServer initialData();
    // Returns false if the answer to a login contains an error, or if its player data is so damaged that even the player's level
    // is missing. An answer without player data is valid, because the account may be new.
    static bool isValidLoginAnswer(const rt::Value& answer);
};

} // namespace hollyfen
