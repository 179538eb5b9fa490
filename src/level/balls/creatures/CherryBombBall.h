#pragma once

#include "level/balls/BaseBall.h"

#include <algorithm>

namespace hollyfen {

// A vegetable with a countdown in moves. Not built yet.
class CherryBombBall : public BaseBall {
public:
    static inline int createdCount = 0; // made in this level, less those that the sand worm ate
    CherryBombBall() { ++createdCount; }
    int countdownTime() const { return countdownTime_; }
    void setCountdownTime(int moves) { countdownTime_ = std::clamp(moves, 0, 99); }
    std::function<void()> explodeCompleteCallback; // 1000 ms after the explosion
    void explode() {
        if (explodeCompleteCallback) rt::timers().after(1500, this, explodeCompleteCallback);
    }
    void extinguish() {}
    void ignite() {}

private:
    int countdownTime_ = 99;
};

} // namespace hollyfen
