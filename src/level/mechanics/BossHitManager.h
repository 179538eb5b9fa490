#pragma once

#include "level/LevelTargets.h"
#include "level/field/BubbleField.h"

namespace hollyfen {

// The boss's turn. Not built yet.
class BossHitManager : public LevelPart {
public:
    static bool isBossMode() { return levelTargets().isBossMode(); }
    static void hitOnBoss(bool) {} // something was counted since the last turn
    static void doBossActions() { BubbleField::getInstance()->fullDown(); }
};

} // namespace hollyfen
