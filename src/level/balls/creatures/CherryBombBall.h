#pragma once

#include "level/LevelState.h"
#include "level/balls/BaseBall.h"

#include <algorithm>

namespace hollyfen {

// A vegetable with a countdown in moves. Not built yet.
class CherryBombBall : public BaseBall {
public:
    static int& createdCount() { return ofLevel<Created>().count; } // made in this level, less those that the sand worm ate
    CherryBombBall() { ++createdCount(); }
    int countdownTime() const { return countdownTime_; }
    void setCountdownTime(int moves) { countdownTime_ = std::clamp(moves, 0, 99); }
    std::function<void()> explodeCompleteCallback; // 1000 ms after the explosion
    void explode() {
        if (explodeCompleteCallback) rt::timers().after(1500, this, explodeCompleteCallback);
    }
    void extinguish() {}
    void ignite() {}

private:
    struct Created : LevelPart {
        int count = 0;
    };

    int countdownTime_ = 99;
};

} // namespace hollyfen
