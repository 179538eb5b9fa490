#pragma once

#include "level/field/BubbleField.h"

namespace hollyfen {

// The boss's turn. Not built yet.
class BossHitManager {
public:
    static inline bool isBossMode = false; // the running or last level has a boss
    static inline bool hitOnBoss = false;  // something was counted since the last turn
    static void reset() { isBossMode = BubbleField::getInstance()->gameData.type == Game::ON_BOSS; }
    static void doBossActions() { BubbleField::getInstance()->fullDown(); }
};

} // namespace hollyfen
