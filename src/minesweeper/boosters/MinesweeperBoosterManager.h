#pragma once

#include "runtime/display/Geometry.h"

#include <memory>

namespace hollyfen {

class Booster;

// Lets the player buy and use boosters in the minesweeper mini-game. A booster that would have no effect is not used up.
class MinesweeperBoosterManager {
public:
    static inline bool lockBoosters = false; // true: ignore touches on boosters, because the game is won

    static bool isSupported(const Booster& booster);
    // True while the player is selecting a cell for a booster. During this time, a touch on a cell does not open the cell.
    static bool activeBooster();
    static void proceedTouch(const std::shared_ptr<Booster>& booster);
    static void tryUseBooster(rt::Point posOnField);
    static void deactivateManualBooster();
    static void updateBoosterCursorPosition();
    static void reset();
};

} // namespace hollyfen
