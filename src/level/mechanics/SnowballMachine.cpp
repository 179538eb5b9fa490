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
    BubbleCell* last = nullptr;
    for (int column = 0; column < fieldSize; ++column) {
        for (int row = 0; row < fieldSize; ++row) {
            BubbleCell& cell = BubbleField::getInstance()->cellAt(column, row);
            if (!cell.isSnowCovered()) continue;
            cell.meltSnow();
            anySnowdriftMeltdown_ |= !cell.isSnowCovered();
            last = &cell;
        }
    }
    if (!last) return startThrow();
    last->onMeltSnowCompleteCallback = [self = rt::Weak(this)] {
        if (self) self->startThrow();
    };
}

void SnowballMachine::startThrow() {
    ballsToThrow_ = 0;
    if (turn_ % throwPeriod_ == 0) {
        const double count = std::min(throwCount_, double(fieldSize * fieldSize)), whole = std::floor(count);
        ballsToThrow_ = int(whole) + (count > whole && rt::gameplayRandom().chance(count - whole));
    }
    throwNext();
}

void SnowballMachine::throwNext() {
    const BubbleField::Cells candidates = BubbleField::getInstance()->getSnowballTargetCandidates();
    if (ballsToThrow_ == 0 || candidates.empty()) return std::exchange(actCallback_, nullptr)();
    --ballsToThrow_;
    BubbleCell& target = *candidates[std::size_t(rt::gameplayRandom().integerBelow(int(candidates.size())))];
    BubbleLog::write("snowball {}", target.pos().toString());
    const auto ball = rt::make<ThrowSnowballAnimation>(target);
    ball->on(ThrowSnowballAnimation::COMPLETE, this, &SnowballMachine::throwNext);
    ball->start();
}

} // namespace hollyfen
