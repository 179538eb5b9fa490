#pragma once

#include <string>

namespace hollyfen {

// The link that has brought the player to the store. The collector hears of it once for an installation.
class OrvoReferral {
public:
    static inline std::string uniqueTrackingTag; // empty: none

    static void init();
    static bool isNeedTrackRef(); // true once it has been reported
    static void report();         // after `init`, and before the installation is, whose message then carries the tag
};

} // namespace hollyfen
