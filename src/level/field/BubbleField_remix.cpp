#include "base/log/Log.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/animations/RemixGroundAnimation.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <algorithm>

// Shuffles the pieces if no move is possible.
namespace hollyfen {

namespace {
// After a shuffle, the field must not contain a match, but the player must be able to make a move. tryToRemix() repeats the
// shuffle until both conditions are met. It gives up after `maxTries` shuffles, or after `maxTriesWithoutMove` shuffles that met
// only the first condition.
constexpr int maxTriesWithoutMove = 21;
constexpr int maxTries = 1000;
} // namespace

BubbleField::Cells BubbleField::getRemixableCells() const {
    Cells found;
    for (const auto& row : fieldCells_) {
        for (BubbleCell* cell : row) {
            const BallPtr& ball = cell->ball();
            if (!ball || cell->isAntiMove() || !ball->isMovable()) continue;
            if (!ball->isIngredient() && !ball->isCherryBomb() && !ball->isWormChrysalis() && !ball->isBug())
                found.push_back(cell);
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

BubbleField::Balls BubbleField::tryToRemix(bool keep) {
    const Cells cells = getRemixableCells();
    Balls former;
    for (const BubbleCell* cell : cells) former.push_back(cell->ball());
    Balls balls = former;
    for (int i = 0, failed = 0; i < maxTries && failed < maxTriesWithoutMove; ++i) {
        rt::gameplayRandom().shuffle(balls);
        placeBallsToCells(balls, cells);
        if (BubbleSuggest::hasCombinations(fieldCells_)) continue;
        if (!moveHint_->getSuggestedComboCells().empty()) {
            if (!keep) placeBallsToCells(former, cells);
            return balls;
        }
        ++failed;
    }
    placeBallsToCells(former, cells);
    return {};
}

void BubbleField::remix() {
    Log::i("remix");
    BubbleLog::write("event remix");
    enter(Phase::Locked);
    Balls balls = std::exchange(savedRemixedBalls_, {});
    const Cells cells = getRemixableCells();
    const auto isHere = [&](const BallPtr& ball) { return std::ranges::find(cells, ball, &BubbleCell::ball) != cells.end(); };
    if (!balls.empty() && balls.size() == cells.size() && std::ranges::all_of(balls, isHere))
        placeBallsToCells(balls, cells);
    else
        balls = tryToRemix();
    if (balls.empty()) {
        Log::i("No Possible Moves -> game over");
        return BubbleMain::getInstance()->checkEndGame(BubbleMain::END_GAME_NO_POSSIBLES);
    }
    const auto animation = makeLevelPart<RemixGroundAnimation>(std::move(balls));
    animation->on(RemixGroundAnimation::COMPLETE, this, [this] { unlockField(); });
    animation->start();
}

} // namespace hollyfen
