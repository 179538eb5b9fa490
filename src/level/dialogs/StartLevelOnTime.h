#pragma once

#include "toolkit/windows/UnbuiltDialog.h"

namespace hollyfen {

// The start of a timed level. Not built yet.
class StartLevelOnTime : public UnbuiltDialog<StartLevelOnTime> {
public:
    static inline bool onScreenLvOnTime = false; // waits for the player's tap
    void showDialog() {}                         // the clock stands until it has hidden
};

} // namespace hollyfen
