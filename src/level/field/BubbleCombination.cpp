#include "level/field/BubbleCombination.h"

#include "level/Game.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "level/hud/FloatingWordsLayer.h"

namespace hollyfen {

std::string BubbleCombination::toString() const {
    std::string text = fmt::format("priority={}, generate={}, id: {}, cells: ", priority, generatedSubtype, ballType);
    for (std::size_t i = 0; i < cellCoordinates.size(); ++i) text += (i ? "," : "") + cellCoordinates[i].toString();
    return text;
}

std::optional<BubbleCombination> BubbleCombination::checkTimerBomb(const CellGrid& cells, int x, int y) {
    const BubbleCell& cell = *cells[std::size_t(y)][std::size_t(x)];
    const BallPtr& ball = cell.ball();
    if (!ball || ball->getSubType() != BaseBall::TIMER_BOMB_WATERMELON) return std::nullopt;
    BubbleCombination bomb;
    bomb.ballType = ball->type;
    bomb.cellCoordinates = {cell.pos()};
    bomb.balls = {ball};
    bomb.priority = TIMER_BOMB_PRIORITY;
    bomb.ignoreIntersect = true;
    bomb.x = x;
    bomb.y = y;
    return bomb;
}

// Shows how much the match counts towards the level's targets. The number appears at the middle piece of the match.
void BubbleCombination::showScoreForCombination(const BubbleCombination& combination) {
    FloatingWordsLayer* words = FloatingWordsLayer::instance.get();
    if (!words) return;
    const LevelTargets& targets = levelTargets();
    const BubbleField& field = *BubbleField::getInstance();
    const auto pieceIn = [&](const BubblePosition& position) -> const BaseBall& {
        return *field.getCellByPosition(position).ball();
    };
    // It is enough to check one piece, because all pieces of a match have the same type.
    const bool areTargets = targets.checkElementForExtraValue(pieceIn(combination.cellCoordinates.back()));
    if (!areTargets) return;
    const int extraDamage = targets.isBossMode() ? Game::extraDamageToBoss : 0;
    int value = 0;
    for (const BubblePosition& position : combination.cellCoordinates) {
        const int pieceValue = 1 + pieceIn(position).extraValueTotal(); // a piece with an extra value counts as several pieces
        value += pieceValue + extraDamage;
    }
    const bool areChrysalises = combination.ballType == BallSubtype::WORM_TRANFORM_2;
    if (areChrysalises) value = 1; // together, they become one butterfly

    const BaseBall& middle = pieceIn(combination.cellCoordinates[combination.cellCoordinates.size() / 2]);
    if (!middle.parent()) return;
    words->moveOnTop(); // must be called before toLocal(), because moveOnTop() may change the layer's coordinates
    constexpr rt::Point centreOfPiece{BaseBall::SIZE / 2.0, BaseBall::SIZE / 2.0};
    const rt::Point stagePoint = middle.parent()->toGlobal(middle.position() + centreOfPiece);
    const rt::Point place = words->toLocal(stagePoint);
    words->showComboScore(value, place.x, place.y);
}

} // namespace hollyfen
