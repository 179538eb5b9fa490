#pragma once

#include "runtime/display/Geometry.h"

#include <memory>

namespace hollyfen {

class Booster;

// From a touch on the mini-game's booster bar to the booster's use: bought when the player has none, used at once (plus-one, cat)
// or aimed with a cursor and accepted (pick, locust). One that has nothing to act on is refused before it is spent.
class MinesweeperBoosterManager {
public:
    static inline bool lockBoosters = false; // from the win on

    static bool hasEffect(const Booster& booster); // in the mini-game
    static bool activeBooster();                   // one is being aimed; touches of the field choose its target
    static void proceedTouch(const std::shared_ptr<Booster>& booster);
    static void tryUseBooster(rt::Point posOnField);
    static void deactivateManualBooster();
    static void updateBoosterCursorPosition();
    static void destructor();
};

} // namespace hollyfen
