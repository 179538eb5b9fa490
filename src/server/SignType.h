#pragma once

namespace hollyfen {

// Shows how closely the saves on this device are bound to an account. The value never decreases.
struct SignType {
    static constexpr unsigned NONE = 1; // not bound, because only a guest has played
    static constexpr unsigned UDID = 2; // bound to the device
    static constexpr unsigned GC = 3;   // bound to an account at the device's game services
    static constexpr unsigned UID = 4;  // bound to an account at a social network
};

} // namespace hollyfen
