#pragma once

#include "server/KnownSave.h"

#include <string>

namespace hollyfen {

// After the first login on a device, the player has a temporary save until the game server has sent the account's progress. The
// game then adds the changes in the temporary save to this progress.
//
// Never send a temporary save to a server: it would replace the player's real progress.
class TemporarySave {
public:
    // Marks `save` as temporary.
    static void begin(rt::Value save);
    static bool is(const rt::Value& save);
    // Turns `save` into a normal save if the answer to a login is valid. Returns the data with which the temporary save began;
    // empty: still temporary.
    static KnownSave end(rt::Value save, const rt::Value& answer);

    // Code of the social network of the last completed or failed login. Empty while a login is running.
    static inline std::string loginEndedOn;
};

} // namespace hollyfen
