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
// tryToRemix() gives up after this many shuffles, or after this many searches for a possible move. Such a search takes much
// longer than a shuffle.
constexpr int maxShuffles = 1000, maxMoveSearches = 21;

BubbleField::Balls ballsIn(const BubbleField::Cells& cells) {
    BubbleField::Balls balls;
    for (const BubbleCell* cell : cells) balls.push_back(cell->ball());
    return balls;
}

} // namespace

// If the player cannot make a move, the game shuffles the pieces. Returns the cells whose pieces take part in this.
BubbleField::Cells BubbleField::getRemixableCells() const {
    Cells found;
    for (const auto& row : fieldCells_) {
        for (BubbleCell* cell : row) {
            // Skip cells without a piece, and pieces that cannot move. For example, swamp or a web can hold a piece.
            const BallPtr& ball = cell->ball();
            if (!ball || cell->isAntiMove() || !ball->isMovable()) continue;

            // These pieces can move, but a shuffle leaves them in their cells.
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

// Called when the player cannot make a move. Shuffles the pieces until a move is possible, and returns the pieces in their new
// order. If no shuffle succeeds, puts the pieces back and returns an empty list. The player does not see these attempts.
BubbleField::Balls BubbleField::tryToRemix() {
    const Cells cells = getRemixableCells();
    const Balls oldOrder = ballsIn(cells);
    Balls newOrder = oldOrder;

    // Give up after many shuffles. Searching for a possible move is slow, so also give up after a few of these searches.
    int moveSearches = 0;
    for (int shuffles = 0; shuffles < maxShuffles && moveSearches < maxMoveSearches; ++shuffles) {
        // Put the pieces into the cells in a random order.
        rt::gameplayRandom().shuffle(newOrder);
        placeBallsToCells(newOrder, cells);

        // The field must not contain a match yet, because the match would be collected without a move of the player.
        const bool hasMatch = BubbleSuggest::hasCombinations(fieldCells_);
        if (hasMatch) continue;

        // The player must be able to make a match with one swap.
        ++moveSearches;
        const bool isMovePossible = !moveHint_->getSuggestedComboCells().empty();
        if (isMovePossible) return newOrder;
    }

    // No order was good enough, so restore the old order.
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

// Called when the player cannot make a move. Shuffles the pieces and shows this with an animation. If no shuffle makes a move
// possible, the level ends.
void BubbleField::remix() {
    Log::i("remix");
    BubbleLog::write("event remix");
    enter(Phase::Locked); // the player cannot touch the pieces during the shuffle

    // checkForPossibleMoves() may already have found a new order. It is usable if the field still contains the same pieces.
    // Otherwise, find another order.
    const Cells cells = getRemixableCells();
    Balls newOrder = std::exchange(savedRemixedBalls_, {});
    const bool isOrderUsable = !newOrder.empty() && std::ranges::is_permutation(newOrder, ballsIn(cells));
    if (!isOrderUsable) newOrder = tryToRemix();

    // If there is no order that allows a move, end the level.
    if (newOrder.empty()) {
        Log::i("No Possible Moves -> game over");
        return BubbleMain::getInstance()->checkEndGame(BubbleMain::END_GAME_NO_POSSIBLES);
    }

    // Put the pieces into their new cells, and show how they get there. Then let the player move.
    placeBallsToCells(newOrder, cells);
    const auto animation = makeLevelPart<RemixGroundAnimation>(std::move(newOrder));
    animation->on(RemixGroundAnimation::COMPLETE, this, [this] { unlockField(); });
    animation->start();
}

} // namespace hollyfen
