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

// Returns the cells to the left, above, to the right and below `position`. Skips cells without a piece.
BubbleField::Cells occupiedCellsBeside(const BubbleField& field, BubblePosition position) {
    BubbleField::Cells found;
    for (const Offset& step : neighbourOffsets) {
        const BubblePosition neighbour{position.x + step.dx, position.y + step.dy}; // may lie outside the field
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
void letStorageCollectPiece(StorageBall* storage, int ballType, BubblePosition position,
                            std::set<const StorageBall*>& fedStorages) {
    if (!storage || storage->isFrozen() || fedStorages.contains(storage)) return;
    storage->collectItem(ballType, position);
    if (!storage->isPizza()) fedStorages.insert(storage);
}

// Lets the storage or box in `neighbour` react to the match beside it: a storage collects the matched piece at `position`, and a
// box gets a crack. `fedStorages`: the storages that must not collect another piece of this match.
void letStorageOrBoxReact(const BubbleCell& neighbour, const BubbleCombination& match, BubblePosition position,
                          std::set<const StorageBall*>& fedStorages) {
    const bool isHitByBooster = match.isStrongTriggered;
    if (isHitByBooster) return; // the pieces were not matched

    if (const auto storagePart = std::dynamic_pointer_cast<StorageBallPart>(neighbour.ball()))
        letStorageCollectPiece(storagePart->storageBall.get(), match.ballType, position, fedStorages);
    else if (const auto box = std::dynamic_pointer_cast<BoxBall>(neighbour.ball()); box && !neighbour.isFrozen())
        box->addCrack();
}

// Extra value lets a piece count as several pieces. Only targets of the level gain extra value.
bool canRaisePieceValue(const BubbleField& field, const BubbleCell& cell, const BubbleCombination& match) {
    const bool isPartOfMatch = field.checkInCombination(match, cell.x, cell.y);
    if (isPartOfMatch || cell.isImmuneToExtraBonus()) return false;
    return levelTargets().checkElementForExtraValue(*cell.ball()); // true if the piece is a target of the level
}

} // namespace

// Adds a step to the queue of the turn. Each time the animator has played all its animations, it sends NEXT_STEP, which runs the
// next step of this queue.
void BubbleField::queueStep(std::string name, void (BubbleField::*step)()) {
    actionStack_.push_back({[this, step] { (this->*step)(); }, std::move(name)});
    const bool willAnimatorSendNextStep = !BubbleAnimator::isIdle(); // false: it plays nothing, and has sent the event before
    if (!willAnimatorSendNextStep) runNextStepSoon();
}

// Lets pieces fall as soon as the pieces that are being collected have disappeared.
void BubbleField::queueFallOfPieces() {
    queueStep("fullDown", &BubbleField::fullDown);
    lockField();
    cleanLastCombination();
}

// Makes the idle animator send NEXT_STEP once more, as soon as the calling function has finished. If that function has started an
// animation, the step must wait for this animation instead.
void BubbleField::runNextStepSoon() {
    rt::timers().afterMilliseconds(0, this, [this] {
        if (BubbleAnimator::isIdle() && !actionStack_.empty()) BubbleAnimator::checkAndProcessNextAction();
    });
}

// Called on the event NEXT_STEP, which means that all animations of the previous step have ended. Runs the next step of the turn.
// A turn is the player's swap with everything that follows, such as falling pieces.
void BubbleField::execNextFunc() {
    // Take the next step out of the queue and run it.
    if (!actionStack_.empty()) {
        const NamedFunctionVO step = std::move(actionStack_.front());
        actionStack_.pop_front();
        BubbleLog::write("step {}", step.functionName);
        step.functionBody(); // may add more steps to the queue, and may end the level
    }

    // If no step is left, report this with the event FIN_DO_STEP. Otherwise, the next NEXT_STEP runs the next step.
    const bool waitsForMoreSteps = !actionStack_.empty();
    if (waitsForMoreSteps || isDisposed()) return;
    BubbleLog::write("event FIN_DO_STEP");
    dispatcher.dispatch(BubbleEvent(BubbleEvent::FIN_DO_STEP));
}

// Called after the player's swap, and each time pieces have fallen:
// - If there are matches, collects them. Then other pieces fall into the empty cells, and this function is called again.
// - If there are no matches, the animals and obstacles of the level act next.
void BubbleField::searchForMatches() {
    Log::i("Search for matches");

    // BubbleMatch counts the matches of a turn, and praises the player when there are many. After the end of the level, the
    // player gets no more praise. So let BubbleMatch count from the beginning again.
    if (isGameFinished()) BubbleMatch::restartCascade();

    const bool hasMatches = BubbleMatch::collectMatches(fieldCells_, swappedBalls_);
    if (hasMatches) {
        Log::i("BubbleMatch.search true, next - FullDown");
        swappedBalls_.clear(); // further matches of this turn are not caused by the player's swap, but by falling pieces
        queueFallOfPieces();   // when the matched pieces have disappeared, other pieces fall into the empty cells
    } else {
        Log::i("No combinations found,", isGameFinished());
        if (!isGameFinished()) executeAftermoveMechanics(); // for example, the spiders and snails act
    }
}

// Called when cells may have become empty, for example after a match. Lets pieces fall, adds new pieces at the top, and then
// searches for matches.
void BubbleField::fullDown() {
    Log::i("fullDown");
    speedBonus_ = 0; // the fall begins at normal speed

    // Calculate the whole fall. It consists of several steps, and each step is a pack of actions. Nothing moves on the screen
    // yet.
    animData_ = BallPhysics::fallDown(fieldCells_);

    if (animData_.empty())
        searchForMatches(); // no piece can fall
    else
        fullDownStepAnimation(); // shows the first step; the other steps and searchForMatches() follow
}

// Pieces fall in several steps, which fullDown() has stored in `animData_`. Shows the next step. Each step is faster than the
// previous one.
void BubbleField::fullDownStepAnimation() {
    // Take the next step out of the list.
    BubbleActionsPack stepActions = std::move(animData_.front());
    animData_.pop_front();

    // Make it faster, and show it.
    for (const BubbleActionPtr& action : stepActions) action->speedFactor += speedBonus_;
    speedBonus_ += speedGainPerStep;
    BubbleAnimator::addActionsPack(std::move(stepActions));

    // Decide what happens when the pieces have stopped: the next step of the fall or, after the last step, the search for
    // matches.
    if (!animData_.empty())
        queueStep("fullDownStepAnimation", &BubbleField::fullDownStepAnimation);
    else
        queueStep("searchForMatches", &BubbleField::searchForMatches);
}

bool BubbleField::checkInCombination(const BubbleCombination& combination, int column, int row) const {
    const BallPtr& ball = getBallByPosition(column, row);
    return ball && std::ranges::find(combination.balls, ball) != combination.balls.end();
}

// A combination is a group of pieces that are collected together, for example a match. Lets it affect the pieces beside it. A
// second call for the same combination does nothing.
void BubbleField::affectElementsAdjacentToCombination(const BubbleCombination& combination) {
    // Two different matches never have common pieces.
    const bool isSameAsLast = lastCombination_ && haveCommonBall(*lastCombination_, combination);
    if (isSameAsLast) return;
    lastCombination_ = combination;
    letNeighboursReactTo(combination);
}

// Called when pieces are collected by a match, a booster or a timer bomb. `match` contains these pieces in all three cases. Lets
// the pieces beside them react.
void BubbleField::letNeighboursReactTo(const BubbleCombination& match) {
    const bool isLineOfFour = match.shape == BubbleCombinationPattern::SHAPE_4LINE;
    const int addedValue = isLineOfFour ? 2 : 1;
    bool anyExtraValue = false;
    std::set<const StorageBall*> fedStorages; // most storages collect only one piece of the match

    // Go through all neighbours of all collected pieces.
    for (const BubblePosition& position : match.cellCoordinates) {
        for (BubbleCell* neighbour : occupiedCellsBeside(*this, position)) {
            const BaseBall& piece = *neighbour->ball();
            if (piece.isStorage() || piece.isBox()) {
                letStorageOrBoxReact(*neighbour, match, position, fedStorages); // for example, a basket collects the piece
            } else if (canRaisePieceValue(*this, *neighbour, match)) {
                // Any other piece that the player needs gains extra value. It will count as several pieces.
                raisePieceValue(*neighbour, addedValue);
                anyExtraValue = true;
            }
        }
    }

    // Play the sound only once, even if several pieces have gained extra value.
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
