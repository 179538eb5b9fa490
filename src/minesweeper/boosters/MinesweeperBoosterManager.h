#pragma once

#include "runtime/display/Geometry.h"

#include <memory>

namespace hollyfen {

class Booster;

// Handles boosters in the minesweeper mini-game. When the player touches a booster that they do not own, a purchase window opens.
// The tambourine booster (BOOST_PLUS_1) and the cat booster act immediately. For the magic wand (BOOST_PICK) and the locust
// booster, the player first selects a cell and confirms the selection. A booster that would have no effect is not used up.
class MinesweeperBoosterManager {
public:
    static inline bool lockBoosters = false; // true: ignore touches on boosters, because the game is won

    static bool hasEffect(const Booster& booster); // true if the booster can be used in the mini-game
    // True while the player is selecting a cell for a booster. During this time, a touch on a cell does not open the cell.
    static bool activeBooster();
    static void proceedTouch(const std::shared_ptr<Booster>& booster);
    static void tryUseBooster(rt::Point posOnField);
    static void deactivateManualBooster();
    static void updateBoosterCursorPosition();
    static void destructor();
};

} // namespace hollyfen
