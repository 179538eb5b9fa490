#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

class BubbleCell;
class BugBallActionManager;

// A vegetable with a bug on it. After every move of the player, the bug climbs one cell together with the vegetable. One move
// after they have reached the top, the bug takes all the player's remaining moves or time.
class BugBall : public BaseBall {
public:
    // Animation states for BallImage::updateIdleImage().
    static constexpr int TRANSFORM_STATE = 2, FLY_STATE = 3, TRANSFORM_STATE_TO_IDLE = 4;

    explicit BugBall(int) {} // the parameter is the piece's type; it is ignored, because BallCreator sets `type` later

    void levelUp() { ++age_; } // increases the bug's age by one turn
    // Lets the bug climb or attack. Does nothing while the bug's age is 0, so a new bug skips its first turn.
    void climbOrAttack(std::function<void()> onAttackComplete);
    void moveUp();
    void startFlyAttack(); // lets the bug fly to the counter of the remaining moves or time
    void createVisualEffectSpawn();

protected:
    void onDispose() override;

private:
    bool isInTopCell() const;
    BubbleCell* cellAbove() const;
    void beginClimbOrAttack();
    void endClimbOrAttack(int delay);
    void moveWings(int state, void (BugBall::*next)());
    void playAnimation(int state);
    void flyUp();
    void land();
    void finishClimb();
    void attack();
    void takeOff();
    void updateFlight();
    void burstAtCounter();

    int age_ = 0;
    bool wasInTopCell_ = false;                    // after the bug's last climb, or at the beginning of its last turn
    rt::Weak<BugBallActionManager> actionManager_; // null unless the bug is climbing or attacking
    BubbleCell* targetCell_ = nullptr;
    std::function<void()> onAttackComplete_;
    rt::Point lastPosition_; // in the previous frame of the flight
};

} // namespace hollyfen
