#pragma once

namespace hollyfen {

// Not built yet.
class NetworkChecker {
public:
    static NetworkChecker& getInstance() {
        static NetworkChecker checker;
        return checker;
    }
    bool networkAvailable(bool = true) const { return available; } // true: tells the player when there is none
    bool available = false;
};

} // namespace hollyfen
