#pragma once

namespace hollyfen {

// Says whether the player has ever logged in to a social network on this device. The stored number never decreases, so it stays
// `UID` even if the player logs out.
struct SignType {
    static constexpr unsigned NONE = 1; // the player has never logged in to a social network
    static constexpr unsigned UDID = 2; // not used
    static constexpr unsigned GC = 3;   // not used
    static constexpr unsigned UID = 4;  // the player has logged in to a social network
};

} // namespace hollyfen
