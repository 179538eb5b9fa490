#pragma once

#include "level/balls/BaseBall.h"

#include <algorithm>

namespace hollyfen {

// Not built yet.
class SnailBall : public BaseBall {
public:
    int hitPoints = 1;
    bool isMovable() const override { return false; }
    void upgrade(int = 0) override { upgradeFast(1); }
    void upgradeFast(int damage = 3) { hitPoints = std::max(0, hitPoints - damage); }
};

} // namespace hollyfen
