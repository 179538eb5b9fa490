#pragma once

#include "level/balls/BaseBall.h"

#include <vector>

namespace hollyfen {

class BubbleCell;
class BugBallActionManager;

// A vegetable with a bug in it. After every move the bug climbs one cell. From the top of its column it flies to the display of
// the remaining moves or time and sets them to 0. BugBallActionManager is notified at the start and at the end of each climb and
// attack, even if the bug is disposed in between.
class BugBall : public BaseBall {
public:
    // Animation states for BallImage::updateIdleImage().
    static constexpr int TRANSFORM_STATE = 2, FLY_STATE = 3, TRANSFORM_STATE_TO_IDLE = 4;

    explicit BugBall(int) {} // BallCreator sets the vegetable's type

    void levelUp() { ++age_; } // makes the bug one turn older
    // Lets the bug climb or attack. Does nothing at age 0, which is the turn in which the bug appears.
    void up(const std::vector<BubbleCell*>& topCells, std::function<void()> onAttackComplete);
    void moveUp();
    void startFlyAttack(double speedFactor = 1.7); // a larger factor makes the flight slower
    void createVisualEffectSpawn();

protected:
    void destruct() override;

private:
    void countTopTurn();
    BubbleCell* cellAbove() const;
    void beginAction();
    void endAction(int delay);
    void moveWings(int state, void (BugBall::*next)());
    void showState(int state);
    void rise();
    void land();
    void rest();
    void attack();
    void takeOff();
    void followFlight();
    void hitClock();

    int age_ = 0;
    int turnsOnTop_ = 0;
    rt::Weak<BugBallActionManager> tracker_; // only set while the bug climbs or attacks
    std::vector<BubbleCell*> topCells_;
    BubbleCell* targetCell_ = nullptr;
    std::function<void()> onAttackComplete_;
    rt::Point lastPlace_; // position in the previous frame of the flight
};

} // namespace hollyfen
