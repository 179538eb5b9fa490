#pragma once

#include <string>

namespace hollyfen {

// Reports through which link the player has come to the game's page in the app store. Does so only once per installation.
class OrvoReferral {
public:
    static inline std::string uniqueTrackingTag; // tag in the link that led the player to the app store; may be empty

    static void init();
    static bool isNeedTrackRef(); // in spite of its name, returns true if reportToStatistics() has already succeeded
    // Sends `uniqueTrackingTag` to the statistics service. Must be called after init() and before
    // KontagentApi::trackApplicationAdded(), which also sends the tag.
    static void reportToStatistics();
};

} // namespace hollyfen
