#include "level/mechanics/SnowballMachine.h"

#include "level/BubbleLog.h"
#include "level/animations/ThrowSnowballAnimation.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {
constexpr int fieldSize = BubbleField::FIELD_SIZE;
}

// Called after each move of the player. Lets the snow on all cells melt a little, and then throws new snowballs at the field.
// `complete` continues the turn when the last snowball has burst.
void SnowballMachine::act(std::function<void()> complete) {
    actCallback_ = std::move(complete);
    ++turn_;

    // Remove one layer of snow from each cell. A cell has up to three layers.
    anySnowdriftMeltdown_ = false; // becomes true if all snow on a cell has melted; then pieces must fall again
    BubbleCell* lastMeltingCell = nullptr;
    for (int column = 0; column < fieldSize; ++column) {
        for (int row = 0; row < fieldSize; ++row) {
            BubbleCell& cell = BubbleField::getInstance()->cellAt(column, row);
            if (!cell.isSnowCovered()) continue;
            cell.meltSnow();
            if (!cell.isSnowCovered()) anySnowdriftMeltdown_ = true;
            lastMeltingCell = &cell;
        }
    }

    // Throw the snowballs when the snow has melted. All cells melt at the same time, so it is enough to wait for one of them.
    if (!lastMeltingCell) return startThrow(); // there is no snow on the field
    lastMeltingCell->onMeltSnowCompleteCallback = [self = rt::Weak(this)] {
        if (self) self->startThrow();
    };
}

// Called after each move of the player. Every few moves, throws some snowballs at the field.
void SnowballMachine::startThrow() {
    ballsToThrow_ = 0;
    if (turn_ % throwPeriod_ == 0) {
        // Decide how many snowballs to throw. For example, if `throwCount_` is 2.3, throw two snowballs, and a third one with a
        // probability of 30 %.
        const double averageCount = std::min(throwCount_, double(fieldSize * fieldSize));
        const double certainCount = std::floor(averageCount), chanceOfOneMore = averageCount - certainCount;
        ballsToThrow_ = int(certainCount);
        if (chanceOfOneMore > 0 && rt::gameplayRandom().chance(chanceOfOneMore)) ++ballsToThrow_;
    }

    // Throw the snowballs one after another. If there are none, this call continues the turn.
    throwNext();
}

// Throws the next snowball, which covers a random cell with snow. Called when the machine starts to throw, and again whenever a
// snowball has burst.
void SnowballMachine::throwNext() {
    // If all snowballs were thrown, or no cell can be covered with snow, the machine has finished. The callback continues the
    // turn.
    const BubbleField::Cells candidates = BubbleField::getInstance()->getSnowballTargetCandidates();
    if (ballsToThrow_ == 0 || candidates.empty()) {
        std::exchange(actCallback_, nullptr)();
        return;
    }

    // Choose a random cell.
    --ballsToThrow_;
    BubbleCell& target = *candidates[std::size_t(rt::gameplayRandom().integerBelow(int(candidates.size())))];
    BubbleLog::write("snowball {}", target.pos().toString());

    // Throw the snowball. When it has burst, call this function again.
    const auto ball = rt::make<ThrowSnowballAnimation>(target);
    ball->on(ThrowSnowballAnimation::COMPLETE, this, &SnowballMachine::throwNext);
    ball->start();
}

} // namespace hollyfen
