#pragma once

#include <string>

namespace hollyfen {

// Where the player came from. Not built yet.
class OrvoReferral {
public:
    static inline std::string uniqueTrackingTag;
    static inline bool isNeedTrackRef = false;
    static void init() {}
};

} // namespace hollyfen
