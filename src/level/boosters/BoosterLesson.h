#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

class BubbleCell;

// The level on which the tutorial teaches a booster that is aimed, and where it wants it aimed.
struct BoosterLesson {
    int level, booster;
    rt::Point start;                             // of the cursor, in the field
    bool (*isReachedAt)(const BubbleCell& cell); // the cursor stands right
    bool (*allows)(const BubbleCell& cell);      // the player may aim there
    const char* key;                             // under which `wasShown` is stored
    bool &wasShown, &isInRightPosition;          // the tutorial's flags

    static const BoosterLesson* ofLevel(int level); // none on other levels
};

} // namespace hollyfen
