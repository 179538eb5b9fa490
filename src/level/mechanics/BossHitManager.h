#pragma once

#include "level/LevelState.h"
#include "level/mechanics/BossShot.h"
#include "runtime/anim/Timers.h"

#include <deque>

namespace hollyfen {

// Lets the boss act after each move of the player. If the move did not hit the boss, he removes a piece from the field.
class BossHitManager : public LevelPart {
public:
    // The boss throws an obstacle after three moves in a row without a hit, and at least once every five moves.
    static constexpr int COUNT_MISSES_FOR_ACTION = 3, COUNT_SHOOTS_FOR_ACTION = 5;

    static bool isBossMode();
    static void hitOnBoss(bool hit); // `hit`: true if the boss has been hit since his last turn

    static void doBossActions();     // starts the boss's turn, which ends with BubbleField::fullDown()
    static void startShootAnimate(); // throws the next shot; called by BossPanel when the boss has swung his arm
    static void reset();

private:
    void takeTurn();
    void queueShots();
    BubbleCell* takeRandomTarget();
    void doRandomAction();
    void animateShootToCell(BubbleCell* cell, BossShot::Kind kind, int code = 0);
    void doNextAction();

    int missesInARow_ = 0; // moves in a row that did not hit the boss
    int movesInRound_ = 0; // after COUNT_SHOOTS_FOR_ACTION moves, the boss throws an obstacle; the next move begins a new round
    bool wasBossHit_ = false;
    std::vector<BubbleCell*> targetCandidates_;
    std::deque<std::shared_ptr<BossShot>> shotsToThrow_;
    rt::TimerId retryTimer_ = 0;
};

} // namespace hollyfen
