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

// Returns how much the match counts towards the level's targets. Normally, this is the number of its pieces. Returns 0 if the
// player does not have to collect such pieces in this level.
int targetProgressOf(const BubbleCombination& match) {
    // All pieces of a match have the same type. So check only one of them.
    const LevelTargets& targets = levelTargets();
    const BaseBall& anyPiece = pieceAt(match.cellCoordinates.back());
    const bool areTargets = targets.checkElementForExtraValue(anyPiece); // true if the piece is a target of the level
    if (!areTargets) return 0;

    // Matched chrysalises become a single butterfly, so they count as one.
    const bool areChrysalises = match.ballType == BallSubtype::WORM_TRANFORM_2;
    if (areChrysalises) return 1;

    // Add up the pieces. A piece with an extra value counts as several pieces.
    int score = 0;
    for (const BubblePosition& position : match.cellCoordinates) {
        score += 1 + pieceAt(position).extraValueTotal();
        if (targets.isBossMode()) score += Game::extraDamageToBoss; // the player has bought this damage before the level
    }
    return score;
}

} // namespace

std::string BubbleCombination::toString() const {
    std::string text = fmt::format("priority={}, generate={}, id: {}, cells: ", priority, specialPieceSubtype, ballType);
    for (std::size_t i = 0; i < cellCoordinates.size(); ++i) text += (i ? "," : "") + cellCoordinates[i].toString();
    return text;
}

// A timer bomb is a super watermelon that has exploded once and will explode a second time. If this cell contains a timer bomb,
// returns a combination that consists only of the bomb. A combination is a group of pieces that are collected together. When
// the bomb is collected, it explodes.
std::optional<BubbleCombination> BubbleCombination::checkTimerBomb(const CellGrid& cells, int x, int y) {
    // Check whether there is a timer bomb.
    const BubbleCell& cell = *cells[std::size_t(y)][std::size_t(x)];
    const BallPtr& ball = cell.ball();
    if (!ball || ball->getSubType() != BaseBall::TIMER_BOMB_WATERMELON) return std::nullopt;

    // Create the combination.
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

// Called for each match. Shows a number at the middle piece of the match: how much the match counts towards the
// level's targets.
void BubbleCombination::showScoreForCombination(const BubbleCombination& combination) {
    // Show nothing if the match does not count.
    FloatingWordsLayer* words = FloatingWordsLayer::instance.get(); // the layer for texts in front of the field
    const int score = targetProgressOf(combination);
    if (!words || score == 0) return;

    // Find the middle piece. It has no parent if it is not on the screen.
    const BaseBall& middle = pieceAt(combination.cellCoordinates[combination.cellCoordinates.size() / 2]);
    if (!middle.parent()) return;

    // Show the number in the centre of this piece. toLocal() converts the position on the screen to a position in the layer.
    words->moveOnTop(); // must be called before toLocal(), because it may change the layer's coordinates
    constexpr rt::Point centreOfPiece{BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0};
    const rt::Point stagePoint = middle.parent()->toGlobal(middle.position() + centreOfPiece);
    const rt::Point place = words->toLocal(stagePoint);
    words->showComboScore(score, place.x, place.y);
}

} // namespace hollyfen
