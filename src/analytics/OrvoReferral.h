#pragma once

#include <string>

namespace hollyfen {

// Reports once per installation which link led the player to the app store.
class OrvoReferral {
public:
    static inline std::string uniqueTrackingTag; // tag in the link that led the player to the app store; may be empty

    static void init();
    static bool isNeedTrackRef(); // in spite of its name, returns true if report() has already succeeded
    // Sends `uniqueTrackingTag` to the statistics service.
    // Order of calls: init(), report(), KontagentApi::trackApplicationAdded().
    static void report();
};

} // namespace hollyfen
