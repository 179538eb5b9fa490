#pragma once

#include "server/KnownSave.h"

#include <string>

namespace hollyfen {

// A temporary save, which starts like the save of a new player. It is used for a social network until the game server has
// answered the first login on this device, and for a guest whose own save could not be read. No server may store it as the
// player's newest save, because the player may have come much further on another device. When the server has reported the
// account's data, everything that was won and spent on the temporary save is added to the account.
class InterimSave {
public:
    // Marks `save` as temporary.
    static void begin(rt::Value save);
    static bool is(const rt::Value& save);
    // Must be called with the answer to a login. If the answer is valid, the save is no longer temporary. The function then
    // returns the data of a new player, with which the temporary save began, so that all later changes can be added to the
    // account. If the answer is not valid, the function returns an empty object.
    static KnownSave end(rt::Value save, const rt::Value& answer);

    // Code of the social network on which the last login has ended. Empty while a login is running.
    static inline std::string loginEndedOn;
};

} // namespace hollyfen
