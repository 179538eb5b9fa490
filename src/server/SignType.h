#pragma once

namespace hollyfen {

// Says what the saves on this device belong to: nothing, the device, or an account. The stored number never decreases: after a
// login to a social network, it stays `UID`, even if the player continues as a guest.
struct SignType {
    static constexpr unsigned NONE = 1; // the player has never logged in to a social network
    static constexpr unsigned UDID = 2; // the saves belong to the device
    static constexpr unsigned GC = 3;   // the saves belong to an account at the device's game services
    static constexpr unsigned UID = 4;  // the saves belong to an account at a social network
};

} // namespace hollyfen
