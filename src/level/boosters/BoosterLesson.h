#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

class BubbleCell;

// Describes how the tutorial teaches one booster: in which level, and at which cell the player must aim the booster.
struct BoosterLesson {
    int level, booster;
    rt::Point cursorStart;                         // in field pixels
    bool (*isTargetCell)(const BubbleCell& cell);  // true if the tutorial wants the player to aim at this cell
    bool (*isAllowedCell)(const BubbleCell& cell); // true if the tutorial allows the player to aim at this cell
    bool hasSeveralTargets;                        // true if the player can choose one of several targets
    const char* wasShownKey;                       // the key under which `wasShown` is saved
    // These two references refer to variables of the tutorial class HelperHF. So they can change, although the lessons are
    // constants.
    bool &wasShown, &isTargetReached;

    void markAsShown() const;
    void markTargetReached() const { isTargetReached = true; }
    static const BoosterLesson* ofLevel(int level); // null if the tutorial teaches no booster in this level
};

} // namespace hollyfen
