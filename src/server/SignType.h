#pragma once

namespace hollyfen {

// Numbers that tell to what the saves on this device are bound. The stored number never decreases: after a login to a social
// network, it stays `UID`, even if the player continues as a guest.
struct SignType {
    static constexpr unsigned NONE = 1; // the saves are not bound to a device or an account, because only a guest has played
    static constexpr unsigned UDID = 2; // the saves are bound to the device
    static constexpr unsigned GC = 3;   // the saves are bound to an account at the device's game services
    static constexpr unsigned UID = 4;  // the saves are bound to an account at a social network
};

} // namespace hollyfen
