#pragma once

#include "runtime/display/Geometry.h"

#include <memory>

namespace hollyfen {

class Booster;

// Handles boosters in the mini-game from the touch on the booster bar to the effect. If the player does not own the booster, the
// game offers to sell it. The tambourine (BOOST_PLUS_1) and the cat act immediately. For the magic wand (BOOST_PICK) and the
// locust, the player first selects a cell and confirms the selection. A booster that would have no effect is not used up.
class MinesweeperBoosterManager {
public:
    static inline bool lockBoosters = false; // true after the player has won the game

    static bool hasEffect(const Booster& booster); // true if the booster can be used in the mini-game
    static bool activeBooster(); // true while the player selects a cell for a booster; touches do not open cells then
    static void proceedTouch(const std::shared_ptr<Booster>& booster);
    static void tryUseBooster(rt::Point posOnField);
    static void deactivateManualBooster();
    static void updateBoosterCursorPosition();
    static void destructor();
};

} // namespace hollyfen
