#include "level/field/BubbleCombination.h"

#include "level/Game.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "level/hud/FloatingWordsLayer.h"

namespace hollyfen {

namespace {

const BaseBall& pieceAt(BubblePosition position) {
    return *BubbleField::getInstance()->getBallByPosition(position.x, position.y);
}

// Returns how much the match counts towards the level's targets; 0: its pieces are not a target.
int targetScoreOf(const BubbleCombination& match) {
    const LevelTargets& targets = levelTargets();
    const BaseBall& anyPiece = pieceAt(match.cellCoordinates.back());    // all pieces of a match have the same type
    const bool areTargets = targets.checkElementForExtraValue(anyPiece); // true if the piece is a target of the level
    if (!areTargets) return 0;
    const bool areChrysalises = match.ballType == BallSubtype::WORM_TRANFORM_2;
    if (areChrysalises) return 1; // together, they become one butterfly
    int score = 0;
    for (const BubblePosition& position : match.cellCoordinates) {
        score += 1 + pieceAt(position).extraValueTotal();           // a piece with an extra value counts as several pieces
        if (targets.isBossMode()) score += Game::extraDamageToBoss; // the player has bought this damage before the level
    }
    return score;
}

} // namespace

std::string BubbleCombination::toString() const {
    std::string text = fmt::format("priority={}, generate={}, id: {}, cells: ", priority, generatedSubtype, ballType);
    for (std::size_t i = 0; i < cellCoordinates.size(); ++i) text += (i ? "," : "") + cellCoordinates[i].toString();
    return text;
}

// If the cell contains a timer bomb, returns a combination that consists only of this bomb. The bomb explodes when the
// combination is collected, in the same way as a match.
std::optional<BubbleCombination> BubbleCombination::checkTimerBomb(const CellGrid& cells, int x, int y) {
    const BubbleCell& cell = *cells[std::size_t(y)][std::size_t(x)];
    const BallPtr& ball = cell.ball();
    if (!ball || ball->getSubType() != BaseBall::TIMER_BOMB_WATERMELON) return std::nullopt;
    BubbleCombination bomb;
    bomb.ballType = ball->type;
    bomb.cellCoordinates = {cell.pos()};
    bomb.balls = {ball};
    bomb.priority = TIMER_BOMB_PRIORITY;
    bomb.ignoreIntersect = true; // the bomb explodes even if a booster has hit it at the same time
    bomb.x = x;
    bomb.y = y;
    return bomb;
}

// Shows how much the match counts towards the level's targets. The number appears at the middle piece of the match.
void BubbleCombination::showScoreForCombination(const BubbleCombination& combination) {
    FloatingWordsLayer* words = FloatingWordsLayer::instance.get();
    const int score = targetScoreOf(combination);
    if (!words || score == 0) return;
    const BaseBall& middle = pieceAt(combination.cellCoordinates[combination.cellCoordinates.size() / 2]);
    if (!middle.parent()) return;
    words->moveOnTop(); // must be called before toLocal(), because moveOnTop() may change the layer's coordinates
    constexpr rt::Point centreOfPiece{BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0};
    const rt::Point stagePoint = middle.parent()->toGlobal(middle.position() + centreOfPiece);
    const rt::Point place = words->toLocal(stagePoint);
    words->showComboScore(score, place.x, place.y);
}

} // namespace hollyfen
