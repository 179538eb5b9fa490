#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleLog.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/balls/storages/StorageBall.h"
#include "level/field/BallPhysics.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "level/field/BubbleMatch.h"
#include "runtime/anim/Timers.h"

#include <algorithm>
#include <set>

// The steps of a turn, and the effects of a match on the neighbouring cells.
namespace hollyfen {

namespace {

constexpr double speedGainPerStep = 0.1; // increase of the pieces' speed factor in each step of a fall

struct Offset {
    int dx, dy;
};
constexpr Offset neighbourOffsets[] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}};

} // namespace

void BubbleField::queueStep(std::string name, void (BubbleField::*step)()) {
    actionStack_.push_back({[this, step] { (this->*step)(); }, std::move(name)});
    if (!BubbleAnimator::isIdle()) return;
    // The animator is already idle, so it has sent NEXT_STEP before this step was in the queue. Make the animator send NEXT_STEP
    // again.
    rt::timers().afterMilliseconds(0, this, [this] {
        if (BubbleAnimator::isIdle() && !actionStack_.empty()) BubbleAnimator::checkAndProcessNextAction();
    });
}

void BubbleField::execNextFunc() {
    if (!actionStack_.empty()) {
        const NamedFunctionVO step = std::move(actionStack_.front());
        actionStack_.pop_front();
        BubbleLog::write("step {}", step.functionName);
        step.functionBody();
    }
    if (!actionStack_.empty() || isDisposed()) return;
    BubbleLog::write("event FIN_DO_STEP");
    dispatcher.dispatch(BubbleEvent(BubbleEvent::FIN_DO_STEP));
}

void BubbleField::searchForMatches() {
    Log::i("Search for matches");
    if (isGameFinished()) BubbleMatch::cascadeStep() = 1;
    if (BubbleMatch::search(fieldCells_, true, triggerBalls_)) {
        Log::i("BubbleMatch.search true, next - FullDown");
        triggerBalls_.clear();
        queueStep("fullDown", &BubbleField::fullDown);
        lockField();
        cleanLastCombination();
    } else {
        Log::i("No combinations found,", isGameFinished());
        if (!isGameFinished()) executeAftermoveMechanics();
    }
}

void BubbleField::fullDown() {
    Log::i("fullDown");
    speedBonus_ = 0;
    animData_ = BallPhysics::fallDown(fieldCells_);
    if (animData_.empty())
        searchForMatches();
    else
        fullDownStepAnimation();
}

void BubbleField::fullDownStepAnimation() {
    BubbleActionsPack frame = std::move(animData_.front());
    animData_.pop_front();
    for (const BubbleActionPtr& action : frame) action->speedFactor += speedBonus_;
    speedBonus_ += speedGainPerStep;
    BubbleAnimator::addActionsPack(std::move(frame));
    if (!animData_.empty())
        queueStep("fullDownStepAnimation", &BubbleField::fullDownStepAnimation);
    else
        queueStep("searchForMatches", &BubbleField::searchForMatches);
}

bool BubbleField::checkInCombination(const BubbleCombination& combination, int column, int row) const {
    const BallPtr& ball = getBallByPosition(column, row);
    return ball && std::ranges::find(combination.balls, ball) != combination.balls.end();
}

void BubbleField::affectElementsAdjacentToCombination(const BubbleCombination& combination) {
    const bool seen = lastCombination_ &&
                      std::ranges::find_first_of(lastCombination_->balls, combination.balls) != lastCombination_->balls.end();
    if (!seen && applyMatchToNeighbours(combination)) SoundManager::addPostSound(MSound::EXTRA_BONUS);
    lastCombination_ = combination;
}

// Lets a match affect the baskets, boxes and other pieces beside it. Returns true if any piece has gained extra value.
bool BubbleField::applyMatchToNeighbours(const BubbleCombination& combination) {
    const int bonus = combination.shape == BubbleCombinationPattern::SHAPE_4LINE ? 2 : 1;
    std::set<std::string> fed;
    bool gained = false;
    for (const BubblePosition& position : combination.cellCoordinates) {
        for (const Offset& step : neighbourOffsets) {
            const BubblePosition at{position.x + step.dx, position.y + step.dy};
            if (!at.isValid()) continue;
            const BubbleCell& cell = getCellByPosition(at);
            const BallPtr ball = cell.ball();
            if (!ball) continue;
            if (const auto part = std::dynamic_pointer_cast<StorageBallPart>(ball)) {
                StorageBall* storage = part->storageBall.get();
                // If the pieces are collected without a match, for example by a booster, affectElementsAdjacentToCell() adds them
                // to the storage. Do not add them a second time here.
                if (combination.isStrongTriggered) continue;
                if (!storage || storage->isFrozen() || fed.contains(storage->storageID())) continue;
                storage->collectItem(combination.ballType, position);
                if (!storage->isPizza()) fed.insert(storage->storageID()); // only a pizza accepts several pieces of one match
            } else if (const auto box = std::dynamic_pointer_cast<BoxBall>(ball)) {
                if (!combination.isStrongTriggered && !cell.isFrozen()) box->addCrack();
            } else if (!cell.isImmuneToExtraBonus() && !checkInCombination(combination, at.x, at.y) &&
                       levelTargets().checkElementForExtraValue(*ball)) {
                if (cell.isSnowCovered())
                    ball->setExtraValuePermanent(ball->extraValuePermanent() + bonus);
                else
                    ball->setExtraValue(ball->extraValue() + bonus);
                gained = true;
            }
        }
    }
    return gained;
}

void BubbleField::affectElementsAdjacentToCell(BubbleCell& cell) {
    if (!cell.ball()) return;
    for (const Offset& step : neighbourOffsets) {
        const BubblePosition at{cell.x + step.dx, cell.y + step.dy};
        if (!at.isValid()) continue;
        const auto part = std::dynamic_pointer_cast<StorageBallPart>(getCellByPosition(at).ball());
        if (part && part->storageBall && !part->storageBall->isFrozen())
            part->storageBall->collectItem(cell.ball()->type, cell.pos());
    }
}

} // namespace hollyfen
