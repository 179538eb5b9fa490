#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

class BubbleCell;

// Describes how the tutorial teaches an aimed booster: on which level, and at which cells the player has to aim.
struct BoosterLesson {
    int level, booster;
    rt::Point start;                             // start of the cursor, in field pixels
    bool (*isReachedAt)(const BubbleCell& cell); // true if the cursor is at the right cell
    bool (*allows)(const BubbleCell& cell);      // true if the player may aim at the cell
    const char* key;                             // the key under which `wasShown` is stored
    bool &wasShown, &isInRightPosition;          // the tutorial's flags

    static const BoosterLesson* ofLevel(int level); // null if the level teaches no booster
};

} // namespace hollyfen
