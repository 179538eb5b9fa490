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

void SnowballMachine::act(std::function<void()> complete) {
    actCallback_ = std::move(complete);
    ++turn_;
    anySnowdriftMeltdown_ = false;
    BubbleCell* lastMeltingCell = nullptr;
    for (int column = 0; column < fieldSize; ++column) {
        for (int row = 0; row < fieldSize; ++row) {
            BubbleCell& cell = BubbleField::getInstance()->cellAt(column, row);
            if (!cell.isSnowCovered()) continue;
            cell.meltSnow(); // removes one of up to three layers of snow
            if (!cell.isSnowCovered()) anySnowdriftMeltdown_ = true;
            lastMeltingCell = &cell;
        }
    }
    if (!lastMeltingCell) return startThrow();
    // All cells melt at the same time, so it is enough to wait for one of them.
    lastMeltingCell->onMeltSnowCompleteCallback = [self = rt::Weak(this)] {
        if (self) self->startThrow();
    };
}

// Throws snowballs every `throwPeriod_` moves. If `throwCount_` is 2.3, two snowballs are thrown, and a third one with a
// probability of 30 %.
void SnowballMachine::startThrow() {
    ballsToThrow_ = 0;
    if (turn_ % throwPeriod_ == 0) {
        const double averageCount = std::min(throwCount_, double(fieldSize * fieldSize));
        const double certainCount = std::floor(averageCount), chanceOfOneMore = averageCount - certainCount;
        ballsToThrow_ = int(certainCount);
        if (chanceOfOneMore > 0 && rt::gameplayRandom().chance(chanceOfOneMore)) ++ballsToThrow_;
    }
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
