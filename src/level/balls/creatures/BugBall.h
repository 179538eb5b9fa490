#pragma once

#include "level/balls/BaseBall.h"

#include <vector>

namespace hollyfen {

class BubbleCell;
class BugBallActionManager;

// A vegetable with a bug in it. After every move it climbs one cell; from the top of its column it flies to the clock and eats
// what is left there. BugBallActionManager hears of each climb and attack twice: at its start and at its end, also when the bug
// is freed in between.
class BugBall : public BaseBall {
public:
    static constexpr int TRANSFORM_STATE = 2, FLY_STATE = 3, TRANSFORM_STATE_TO_IDLE = 4; // what it asks its picture for

    explicit BugBall(int) {} // the factory tells its vegetable

    void levelUp() { ++age_; }                                                                 // a turn older
    void up(const std::vector<BubbleCell*>& topCells, std::function<void()> onAttackComplete); // its turn; none at age 0
    void moveUp();
    void startFlyAttack(double speedFactor = 1.7); // 2 takes twice as long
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
    rt::Weak<BugBallActionManager> tracker_; // while it climbs or attacks
    std::vector<BubbleCell*> topCells_;
    BubbleCell* targetCell_ = nullptr;
    std::function<void()> onAttackComplete_;
    rt::Point lastPlace_; // of the flight
};

} // namespace hollyfen
