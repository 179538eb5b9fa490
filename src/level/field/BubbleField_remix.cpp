#include "base/log/Log.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/animations/RemixGroundAnimation.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <algorithm>

// Checks whether a move is possible, and shuffles the pieces if not.
namespace hollyfen {

namespace {
// After a shuffle, the field must not contain a match, but the player must be able to make a move. tryToRemix() repeats the
// shuffle until both conditions are met. It gives up after `maxTries` shuffles, or after `maxTriesWithoutMove` shuffles that met
// only the first condition.
constexpr int maxTriesWithoutMove = 21;
constexpr int maxTries = 1000;

BubbleField::Balls ballsIn(const BubbleField::Cells& cells) {
    BubbleField::Balls balls;
    for (const BubbleCell* cell : cells) balls.push_back(cell->ball());
    return balls;
}

} // namespace

// Returns the cells whose pieces can be shuffled.
BubbleField::Cells BubbleField::getRemixableCells() const {
    Cells found;
    for (const auto& row : fieldCells_) {
        for (BubbleCell* cell : row) {
            const BallPtr& ball = cell->ball();
            if (!ball || cell->isAntiMove() || !ball->isMovable()) continue;
            const bool keepsItsPlace = ball->isIngredient() || ball->isCherryBomb() || ball->isWormChrysalis() || ball->isBug();
            if (!keepsItsPlace) found.push_back(cell);
        }
    }
    return found;
}

void BubbleField::placeBallsToCells(const Balls& balls, const Cells& cells) {
    for (std::size_t i = 0; i < cells.size(); ++i) {
        cells[i]->setBall(balls[i]);
        balls[i]->setPos(cells[i]->x, cells[i]->y);
    }
}

// Shuffles the pieces until the player can make a move, and returns the pieces in their new order. If no shuffle succeeds, puts
// the pieces back and returns an empty list.
BubbleField::Balls BubbleField::tryToRemix() {
    const Cells cells = getRemixableCells();
    const Balls oldOrder = ballsIn(cells);
    Balls newOrder = oldOrder;
    int triesWithoutMove = 0;
    for (int i = 0; i < maxTries && triesWithoutMove < maxTriesWithoutMove; ++i) {
        rt::gameplayRandom().shuffle(newOrder);
        placeBallsToCells(newOrder, cells);
        const bool hasMatch = BubbleSuggest::hasCombinations(fieldCells_); // the match would be collected without a move
        if (hasMatch) continue;
        const bool isMovePossible = !moveHint_->getSuggestedComboCells().empty();
        if (isMovePossible) return newOrder;
        ++triesWithoutMove;
    }
    placeBallsToCells(oldOrder, cells);
    return {};
}

// Returns true if a move is possible now or after a shuffle. In the second case, stores the new order of the pieces, but does not
// move any piece yet. If the level continues, remix() puts the pieces into this order.
bool BubbleField::checkForPossibleMoves() {
    if (!moveHint_->getSuggestedComboCells().empty()) return true;
    const Cells cells = getRemixableCells();
    const Balls oldOrder = ballsIn(cells);
    savedRemixedBalls_ = tryToRemix();
    placeBallsToCells(oldOrder, cells);
    return !savedRemixedBalls_.empty();
}

// Lets the player make the next move. If no move is possible, shuffles the pieces first.
void BubbleField::assurePossibleMoves() {
    if (!moveHint_->getSuggestedComboCells().empty())
        unlockField();
    else
        remix();
}

// Shuffles the pieces and shows this with an animation. If no shuffle makes a move possible, the level ends.
void BubbleField::remix() {
    Log::i("remix");
    BubbleLog::write("event remix");
    enter(Phase::Locked);
    const Cells cells = getRemixableCells();
    // checkForPossibleMoves() may already have found a new order. It is usable if the field still contains the same pieces.
    Balls newOrder = std::exchange(savedRemixedBalls_, {});
    const bool isOrderUsable = !newOrder.empty() && std::ranges::is_permutation(newOrder, ballsIn(cells));
    if (!isOrderUsable) newOrder = tryToRemix();
    if (newOrder.empty()) {
        Log::i("No Possible Moves -> game over");
        return BubbleMain::getInstance()->checkEndGame(BubbleMain::END_GAME_NO_POSSIBLES);
    }
    placeBallsToCells(newOrder, cells);
    const auto animation = makeLevelPart<RemixGroundAnimation>(std::move(newOrder));
    animation->on(RemixGroundAnimation::COMPLETE, this, [this] { unlockField(); });
    animation->start();
}

} // namespace hollyfen
