#pragma once

#include <string>

namespace hollyfen {

// Reports the link that has brought the player to the store, once per installation.
class OrvoReferral {
public:
    static inline std::string uniqueTrackingTag; // the link's tag; empty: the player has come without a link

    static void init();
    static bool isNeedTrackRef(); // in spite of its name: true if the link has already been reported
    // Must be called after `init` and before the installation is reported, so that the installation message contains the link's
    // tag.
    static void report();
};

} // namespace hollyfen
