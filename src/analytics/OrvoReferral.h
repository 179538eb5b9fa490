#pragma once

#include <string>

namespace hollyfen {

// Reports through which link the player has come to the game's page in the app store. Does so only once per installation.
class OrvoReferral {
public:
    static inline std::string uniqueTrackingTag; // tag of the link; empty if the player has not used a link with a tag

    static void init();
    static bool isNeedTrackRef(); // in spite of its name, returns true if the link has already been reported
    // Reports the link. Must be called after init() and before KontagentApi::trackApplicationAdded(), which also sends the link's
    // tag.
    static void report();
};

} // namespace hollyfen
