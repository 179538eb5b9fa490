#pragma once

namespace hollyfen {

// The kinds of accounts to which the saves on this device can be bound. The game stores the highest value that was reached so
// far.
struct SignType {
    static constexpr unsigned NONE = 1; // the saves are not bound, because only a guest has played
    static constexpr unsigned UDID = 2; // the saves are bound to the device
    static constexpr unsigned GC = 3;   // the saves are bound to an account at the device's game services
    static constexpr unsigned UID = 4;  // the saves are bound to an account at a social network
};

} // namespace hollyfen
