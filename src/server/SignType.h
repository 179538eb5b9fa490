#pragma once

namespace hollyfen {

// How firmly the saves of this device belong to an account. It only ever rises.
struct SignType {
    static constexpr unsigned NONE = 1; // only a guest has played
    static constexpr unsigned UDID = 2; // to the device
    static constexpr unsigned GC = 3;   // to an account at the game services
    static constexpr unsigned UID = 4;  // somebody has logged in to a social network
};

} // namespace hollyfen
