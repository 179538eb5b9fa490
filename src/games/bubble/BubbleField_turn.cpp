/*
 * Runs a turn as a queue of named steps that the animator's signal takes off one by one. A search
 * that finds matches queues fullDown(), which works out the fall; each frame is played as a pack
 * and queues the next, and the last one queues a new search. When a search finds nothing, the
 * after-move mechanics follow unless the game is finished. The other half passes a match on to the
 * pieces beside it: storages, boxes and pieces that can gain extra value.
 */
#include "anim/Timers.h"
#include "games/bubble/BallPhysics.h"
#include "games/bubble/BubbleAnimator.h"
#include "games/bubble/BubbleField.h"
#include "games/bubble/BubbleLog.h"
#include "games/bubble/BubbleMatch.h"
#include "games/bubble/balls/BaseBall.h"
#include "games/bubble/balls/ingredients/box/BoxBall.h"
#include "games/bubble/balls/storage/StorageBall.h"
#include "modules/MSound.h"
#include "ui/panels/CounterPanel.h"
#include "utils/Log.h"
#include "utils/SoundManager.h"

#include <algorithm>
#include <set>

// The steps of a turn, and what a match does to its neighbours.
namespace hollyfen {

namespace {

constexpr double speedGain = 0.1; // of each further frame of a fall

struct Step {
    int dx, dy;
};
constexpr Step aroundCell[] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}};

} // namespace

void BubbleField::pushStep(std::string name, void (BubbleField::*step)()) {
    _actionStack.push_back({[this, step] { (this->*step)(); }, std::move(name)});
    if (!BubbleAnimator::isIdle()) return;
    // Nothing in the packs before it took any time: "next_step" came too early for this step, and would not come again.
    rt::timers().after(0, this, [this] {
        // Checked again, since by now another pack may be running or the step may have been taken.
        if (BubbleAnimator::isIdle() && !_actionStack.empty()) BubbleAnimator::checkAndProcessNextAction();
    });
}

void BubbleField::execNextFunc() {
    if (!_actionStack.empty()) {
        // Taken off the queue before it runs, because the body may push further steps.
        const NamedFunctionVO step = std::move(_actionStack.front());
        _actionStack.pop_front();
        BubbleLog::write("step {}", step.functionName);
        step.functionBody();
    }
    // The turn is over only if the step queued nothing more. The step may also have ended the
    // field, and then no event is sent.
    if (!_actionStack.empty() || _destructed) return;
    BubbleLog::write("event FIN_DO_STEP");
    dispatcher.dispatch(BubbleEvent(BubbleEvent::FIN_DO_STEP));
}

void BubbleField::searchForMatches() {
    Log::i("Search for matches");
    if (_gameFinished) BubbleMatch::cascadeStep = 1;
    if (BubbleMatch::search(_fieldCells, true, _triggerBalls)) {
        Log::i("BubbleMatch.search true, next - FullDown");
        _triggerBalls.clear();
        pushStep("fullDown", &BubbleField::fullDown);
        lockField();
        SoundManager::playPostSounds();
        cleanLastCombination();
    } else {
        Log::i("No combinations found,", _gameFinished);
        if (!_gameFinished) executeAftermoveMechanics();
    }
}

void BubbleField::fullDown() {
    Log::i("fullDown");
    _speedBonus = 0;
    _animData = BallPhysics::fallDown(_fieldCells);
    // Nothing falls, so there is no animation to wait for and the search runs at once.
    if (_animData.empty())
        searchForMatches();
    else
        fullDownStepAnimation();
}

void BubbleField::fullDownStepAnimation() {
    BubbleActionsPack frame = std::move(_animData.front());
    _animData.pop_front();
    // The bonus starts at 0 in fullDown(), so the first three frames gain 0, 0.1 and 0.2.
    for (const BubbleActionPtr& action : frame) action->speedFactor += _speedBonus;
    _speedBonus += speedGain;
    // Added before the next step is queued, because pushStep() takes an idle animator to mean that
    // nothing is left to wait for.
    BubbleAnimator::addActionsPack(std::move(frame));
    if (!_animData.empty())
        pushStep("fullDownStepAnimation", &BubbleField::fullDownStepAnimation);
    else
        pushStep("searchForMatches", &BubbleField::searchForMatches);
}

// Compares the piece itself, not its coordinates; an empty cell is never part of a combination.
bool BubbleField::checkInCombination(const BubbleCombination& combination, int column, int row) const {
    const BallPtr& ball = getBallByPosition(column, row);
    return ball && std::ranges::find(combination.balls, ball) != combination.balls.end();
}

void BubbleField::affectElementsAdjacentToCombination(const BubbleCombination& combination) {
    // A combination that shares even one piece with the one before counts as handled and feeds
    // nobody. It is still remembered, so the next one is compared with it.
    const bool seen = _lastCombination &&
                      std::ranges::find_first_of(_lastCombination->balls, combination.balls) != _lastCombination->balls.end();
    if (!seen && giveToNeighbours(combination)) SoundManager::addPostSound(MSound::EXTRA_BONUS);
    _lastCombination = combination;
}

// True when a piece gained extra value.
bool BubbleField::giveToNeighbours(const BubbleCombination& combination) {
    // A piece beside two matched cells is met twice: in the corner of an L shape it can gain 1
    // each time, 2 in all.
    const int bonus = combination.type == BubbleCombinationPattern::SHAPE_4LINE ? 2 : 1;
    std::set<std::string> fed;
    bool gained = false;
    for (const BubblePosition& position : combination.cellCoordinates) {
        for (const Step& step : aroundCell) {
            // The coordinates are unsigned, so adding a step of -1 wraps round: 3 becomes 2, but 0
            // becomes 4294967295, which is left to isValid() to turn down.
            const BubblePosition at{position.x + std::uint32_t(step.dx), position.y + std::uint32_t(step.dy)};
            if (!at.isValid()) continue;
            const BubbleCell& cell = getCellByPosition(at);
            const BallPtr ball = cell.ball();
            if (!ball) continue;
            if (const auto part = std::dynamic_pointer_cast<StorageBallPart>(ball)) {
                StorageBall* storage = part->storageBall.get();
                // A storage can have parts in several cells, so it is tracked by its ID and,
                // unless it is a pizza, collects once for each combination however many parts are
                // touched.
                if (!storage || storage->isFrozen() || fed.contains(storage->storageID)) continue;
                storage->collectItem(combination.ballType, position);
                if (!storage->isPizza()) fed.insert(storage->storageID); // a pizza takes one for each cell beside it
            } else if (const auto box = std::dynamic_pointer_cast<BoxBall>(ball)) {
                if (!combination.isStrongTriggered && !cell.isFrozen()) box->update();
            } else if (!cell.isImmuneToExtraBonus() && !checkInCombination(combination, int(at.x), int(at.y)) &&
                       CounterPanel::instance && CounterPanel::instance->checkElementForExtraValue(*ball)) {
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

// Does the same for a single cell, but for storages only. No IDs are kept here, so a storage that
// borders the cell on two sides collects twice.
void BubbleField::affectElementsAdjacentToCell(BubbleCell& cell) {
    if (!cell.ball()) return;
    for (const Step& step : aroundCell) {
        const BubblePosition at{cell.x + std::uint32_t(step.dx), cell.y + std::uint32_t(step.dy)};
        if (!at.isValid()) continue;
        const auto part = std::dynamic_pointer_cast<StorageBallPart>(getCellByPosition(at).ball());
        if (part && part->storageBall && !part->storageBall->isFrozen())
            part->storageBall->collectItem(cell.ball()->type, cell.pos());
    }
}

} // namespace hollyfen
