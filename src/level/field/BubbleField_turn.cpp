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

// Returns the cells beside `position` that contain a piece.
BubbleField::Cells occupiedCellsBeside(const BubbleField& field, BubblePosition position) {
    BubbleField::Cells found;
    for (const Offset& step : neighbourOffsets) {
        const BubblePosition neighbour{position.x + step.dx, position.y + step.dy};
        if (neighbour.isValid() && field.getCellByPosition(neighbour).ball())
            found.push_back(&field.getCellByPosition(neighbour));
    }
    return found;
}

bool haveCommonBall(const BubbleCombination& first, const BubbleCombination& second) {
    return std::ranges::find_first_of(first.balls, second.balls) != first.balls.end();
}

// Lets the storage collect the matched piece at `position`. `fedStorages`: the storages that the match has already fed. A match
// feeds each storage only once, except for pizzas, which can accept several of the matched pieces.
void feedStorage(StorageBall* storage, int ballType, BubblePosition position, std::set<const StorageBall*>& fedStorages) {
    if (!storage || storage->isFrozen() || fedStorages.contains(storage)) return;
    storage->collectItem(ballType, position);
    if (!storage->isPizza()) fedStorages.insert(storage);
}

// Lets the storages (such as baskets) beside a match collect a matched vegetable, and adds a crack to the boxes beside the match.
void feedStoragesAndCrackBoxesBeside(const BubbleCombination& match, const BubbleField& field) {
    std::set<const StorageBall*> fedStorages;
    for (const BubblePosition& position : match.cellCoordinates) {
        for (const BubbleCell* neighbour : occupiedCellsBeside(field, position)) {
            const auto storagePart = std::dynamic_pointer_cast<StorageBallPart>(neighbour->ball());
            if (storagePart) feedStorage(storagePart->storageBall.get(), match.ballType, position, fedStorages);
            const auto box = std::dynamic_pointer_cast<BoxBall>(neighbour->ball());
            if (box && !neighbour->isFrozen()) box->addCrack();
        }
    }
}

} // namespace

// Adds a step to the queue of the turn. Each time the animator has played all its animations, it sends NEXT_STEP, which runs the
// next step of this queue.
void BubbleField::queueStep(std::string name, void (BubbleField::*step)()) {
    actionStack_.push_back({[this, step] { (this->*step)(); }, std::move(name)});
    const bool willAnimatorSendNextStep = !BubbleAnimator::isIdle(); // false: it plays nothing, and has sent the event before
    if (!willAnimatorSendNextStep) runNextStepSoon();
}

// Makes the idle animator send NEXT_STEP once more, as soon as the calling function has finished. If that function has started an
// animation, the step must wait for this animation instead.
void BubbleField::runNextStepSoon() {
    rt::timers().afterMilliseconds(0, this, [this] {
        if (BubbleAnimator::isIdle() && !actionStack_.empty()) BubbleAnimator::checkAndProcessNextAction();
    });
}

// Runs the next queued step of the turn. Called on NEXT_STEP, which the animator sends when it has nothing left to play.
void BubbleField::execNextFunc() {
    if (!actionStack_.empty()) {
        const NamedFunctionVO step = std::move(actionStack_.front());
        actionStack_.pop_front();
        BubbleLog::write("step {}", step.functionName);
        step.functionBody(); // may queue more steps, and may dispose the field
    }
    const bool waitsForMoreSteps = !actionStack_.empty(); // the next NEXT_STEP runs them
    if (waitsForMoreSteps || isDisposed()) return;
    BubbleLog::write("event FIN_DO_STEP");
    dispatcher.dispatch(BubbleEvent(BubbleEvent::FIN_DO_STEP));
}

// Collects all matches, and then lets pieces fall into the empty cells. If there are no matches, the animals and obstacles of the
// level act next.
void BubbleField::searchForMatches() {
    Log::i("Search for matches");
    // The cascade step counts the matches of a turn, because the praise and the sounds change with each match. letPlayerMove()
    // resets it before each turn. After the level has ended, there are no more turns, so each search begins at 1.
    if (isGameFinished()) BubbleMatch::cascadeStep() = 1;
    if (BubbleMatch::collectMatches(fieldCells_, triggerBalls_)) {
        Log::i("BubbleMatch.search true, next - FullDown");
        triggerBalls_.clear(); // these are the swapped pieces, which matter only for the first match of a turn
        queueStep("fullDown", &BubbleField::fullDown);
        lockField();
        cleanLastCombination(); // only needed while matches are collected
    } else {
        Log::i("No combinations found,", isGameFinished());
        if (!isGameFinished()) executeAftermoveMechanics();
    }
}

// Lets pieces fall until no cell is empty, adds new pieces, and then searches for matches.
void BubbleField::fullDown() {
    Log::i("fullDown");
    speedBonus_ = 0;
    animData_ = BallPhysics::fallDown(fieldCells_); // one pack of actions for each step of the fall
    if (animData_.empty())
        searchForMatches();
    else
        fullDownStepAnimation();
}

// Plays the next step of the fall. Each step is faster than the previous one.
void BubbleField::fullDownStepAnimation() {
    BubbleActionsPack stepActions = std::move(animData_.front());
    animData_.pop_front();
    for (const BubbleActionPtr& action : stepActions) action->speedFactor += speedBonus_;
    speedBonus_ += speedGainPerStep;
    BubbleAnimator::addActionsPack(std::move(stepActions));
    if (!animData_.empty())
        queueStep("fullDownStepAnimation", &BubbleField::fullDownStepAnimation);
    else
        queueStep("searchForMatches", &BubbleField::searchForMatches);
}

bool BubbleField::checkInCombination(const BubbleCombination& combination, int column, int row) const {
    const BallPtr& ball = getBallByPosition(column, row);
    return ball && std::ranges::find(combination.balls, ball) != combination.balls.end();
}

// Lets the combination affect the pieces beside it. A second call for the same combination does nothing.
void BubbleField::affectElementsAdjacentToCombination(const BubbleCombination& combination) {
    // Two different matches never have common pieces.
    const bool isSameAsLast = lastCombination_ && haveCommonBall(*lastCombination_, combination);
    if (isSameAsLast) return;
    lastCombination_ = combination;
    const bool wasHitByBooster = combination.isStrongTriggered; // the storages then collect the pieces later, one by one
    if (!wasHitByBooster) feedStoragesAndCrackBoxesBeside(combination, *this);
    raiseExtraValuesBeside(combination);
}

// The pieces beside a match gain extra value if they are targets of the level. Each of them then counts as several pieces.
void BubbleField::raiseExtraValuesBeside(const BubbleCombination& match) {
    const bool isLineOfFour = match.shape == BubbleCombinationPattern::SHAPE_4LINE;
    const int addedValue = isLineOfFour ? 2 : 1;
    const auto canGainExtraValue = [&](const BubbleCell& cell) {
        const bool isPartOfMatch = checkInCombination(match, cell.x, cell.y);
        const bool isLevelTarget = levelTargets().checkElementForExtraValue(*cell.ball());
        const bool isBox = cell.ball()->isBox(); // boxes get cracks instead
        return isLevelTarget && !isPartOfMatch && !isBox && !cell.isImmuneToExtraBonus();
    };
    bool anyExtraValue = false;
    for (const BubblePosition& position : match.cellCoordinates) {
        for (BubbleCell* neighbour : occupiedCellsBeside(*this, position)) {
            if (!canGainExtraValue(*neighbour)) continue;
            raiseExtraValue(*neighbour, addedValue);
            anyExtraValue = true;
        }
    }
    if (anyExtraValue) SoundManager::addPostSound(MSound::EXTRA_BONUS);
}

// If a piece is collected without a match, for example by a bomb or a booster, the storages (such as baskets) beside the piece
// collect it.
void BubbleField::affectElementsAdjacentToCell(BubbleCell& cell) {
    if (!cell.ball()) return;
    for (const BubbleCell* neighbour : occupiedCellsBeside(*this, cell.pos())) {
        const auto part = std::dynamic_pointer_cast<StorageBallPart>(neighbour->ball());
        if (part && part->storageBall && !part->storageBall->isFrozen())
            part->storageBall->collectItem(cell.ball()->type, cell.pos());
    }
}

} // namespace hollyfen
