#pragma once

#include "level/LevelState.h"
#include "level/mechanics/BossShot.h"
#include "runtime/anim/Timers.h"

#include <deque>

namespace hollyfen {

// The boss's side of the fight. After a move that brought him no hit he takes a piece away; every third such move in a row, and
// else every fifth move, he throws an obstacle. The static calls reach the running level's one.
class BossHitManager : public LevelPart {
public:
    static constexpr int COUNT_MISSES_FOR_ACTION = 3, COUNT_SHOOTS_FOR_ACTION = 5;

    static bool isBossMode();
    static void hitOnBoss(bool hit); // something was counted since his last turn

    static void doBossActions();     // his turn; it ends with the field's fullDown
    static void startShootAnimate(); // by the panel, at the end of his swing
    static void reset();

private:
    void takeTurn();
    void queueShots();
    BubbleCell* takeCandidate();
    void doRandomAction(BubbleCell* cell);
    void animateShootToCell(BubbleCell* cell, BossShot::Kind kind, int code = 0);
    void doNextAction();

    int misses_ = 0; // in a row
    int shoots_ = 0; // turns towards the next obstacle
    bool hit_ = false;
    std::vector<BubbleCell*> candidates_;
    std::deque<std::shared_ptr<BossShot>> shots_;
    rt::TimerId retry_ = 0;
};

} // namespace hollyfen
