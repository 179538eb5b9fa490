#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

class CherryBombFire;
class CherryBombTimer;

// A vegetable with a countdown, which decreases after each move. At 0, the player loses the level, unless the level's targets are
// met.
class CherryBombBall : public BaseBall {
public:
    // Number of created cherry bombs, without those that were collected, transformed or eaten by the sand worm.
    static int& createdCount();

    CherryBombBall() { setSubType(CHERRY_BOMB); }

    int countdownTime() const { return countdownTime_; }
    void setCountdownTime(int moves);                                      // 0 to 99
    const CherryBombTimer* countdownTimer() const { return timer_.get(); } // null after the bomb was defused
    void hideCountdownTimer();
    void ignite();
    void extinguish();

    void explode();                                // plays the explosion; does not affect other cells
    std::function<void()> explodeCompleteCallback; // called 1000 ms after the end of the explosion

    std::shared_ptr<BallImage> draw(const std::string& animation, int subtype = BallType::INHERIT) override;
    void transformWithoutEvent(int subtype) override;
    void collect() override;

protected:
    void onCreated() override;
    void onDispose() override;

private:
    void defuse();

    int countdownTime_ = 0;
    std::shared_ptr<CherryBombTimer> timer_;
    std::shared_ptr<CherryBombFire> fire_;
};

} // namespace hollyfen
