#include "play/MoveJudge.h"

#include "data/BallPrimeType.h"
#include "data/KeyCellType.h"
#include "data/LevelCodes.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/balls/storages/StorageBall.h"
#include "level/field/BubbleCombinationAlt.h"

#include <algorithm>
#include <ranges>

namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;

// How much each effect of a move is worth. For comparison: a vegetable that is a target of the level is worth about 1.
constexpr double anyPieceRating = 0.1;
constexpr double ratingPerRow = 0.01; // added for each row above a removed piece: the lower the piece, the more pieces fall
constexpr double rarePieceRating = 5; // a bug, flask, bomb or super vegetable that is a target of the level
constexpr double newSpecialPieceRating = 3, superVegetableRating = 10;
constexpr double glassHitRating = 2, targetHitRating = 2.5, obstacleHitRating = 0.7, ripeMushroomHitRating = -3;
constexpr double ingredientStepRating = 2.5, possibleIngredientStepRating = 0.4, storedPieceRating = 3, chrysalisRating = 3,
                 butterflyRating = 6;
constexpr int urgentMoves = 3; // a cherry bomb or bug is urgent if it ends the level in this many moves or fewer

// Returns how much the player needs pieces for this target. The more pieces are missing, the higher the result.
double needForTarget(const std::string& key) {
    const auto& targets = levelTargets().requiredItems();
    const auto item = std::ranges::find(targets, key, &RequiredItemVO::key);
    if (item == targets.end()) return 0;
    if (levelTargets().isBossMode()) return 1;
    return item->isMet() ? 0 : 1.5 - double(item->collectedCount) / item->requiredCount;
}
double needForPiece(int code) { return needForTarget(LevelTargets::getQuestBallKey(code)); }
double needForCell(int code) { return needForTarget(LevelTargets::getQuestCellKey(code)); }
// Returns how much the player needs such a bomb or super vegetable.
double needForSpecialPiece(int type, int subtype) {
    return needForPiece(BallPrimeType::fromComplex(type, subtype).pieceCode); // the code of this combination
}

// Returns how much it is worth to remove this piece, if the level asks for such pieces.
double targetRating(const BaseBall& piece) {
    if (piece.isFlask()) { // the level asks for the shards of the flask
        const int shards = piece.type == BallType::FLASK_RED ? BallType::SHIVERS_RED : BallType::SHIVERS_GREEN;
        return rarePieceRating * needForPiece(shards);
    }
    const double need = needForPiece(LevelTargets::targetCodeOf(piece));
    if (piece.isBug()) return rarePieceRating * need;
    const int countedPieces = 1 + piece.extraValueTotal(); // a piece with extra value counts several times
    return countedPieces * need;
}

std::vector<BubblePosition> neighboursOf(BubblePosition at) {
    std::vector<BubblePosition> found{{at.x - 1, at.y}, {at.x + 1, at.y}, {at.x, at.y - 1}, {at.x, at.y + 1}};
    std::erase_if(found, [](BubblePosition beside) { return !beside.isValid(); });
    return found;
}

double newPieceRating(const BubbleCombination& combination) {
    if (combination.specialPieceSubtype == -1) return 0;
    if (combination.specialPieceSubtype == BallSubtype::WORM_TRANFORM_2) return chrysalisRating * needForPiece(BallType::WORM);
    if (combination.specialPieceSubtype == BallSubtype::WORM_TRANFORM_3) return butterflyRating * needForPiece(BallType::WORM);
    return newSpecialPieceRating + rarePieceRating * needForSpecialPiece(combination.ballType, combination.specialPieceSubtype);
}

} // namespace

MoveJudge::MoveJudge(const BubbleField& field, const LevelPlayer::Move& move)
    : field_(field), cellsAfterMove_(field.cloneFieldCells()) {
    const BubblePosition first{move.column, move.row}, second{move.otherColumn(), move.otherRow()};
    std::swap(cellsAfterMove_[first.y][first.x], cellsAfterMove_[second.y][second.x]);
    rateIngredientStep(first, second);
    rateIngredientStep(second, first);
    // Search all places where a pattern covers at least one of the two cells. Begin with the largest patterns, because
    // rateMatch() ignores a match that overlaps an earlier one. PATTERNS begins with the smallest.
    for (const BubbleCombinationPattern& pattern : BubbleCombinationAlt::PATTERNS | std::views::reverse) {
        const int top = std::max(0, first.y - pattern.height + 1), bottom = std::min(second.y, fieldSize - pattern.height);
        const int left = std::max(0, first.x - pattern.width + 1), right = std::min(second.x, fieldSize - pattern.width);
        for (int y = top; y <= bottom; ++y)
            for (int x = left; x <= right; ++x)
                if (const auto match = BubbleCombinationAlt::searchForCombination(pattern, cellsAfterMove_, x, y))
                    rateMatch(*match);
    }
}

// If the move brings an ingredient to the cell `to`, adds the worth of this step towards an exit.
void MoveJudge::rateIngredientStep(BubblePosition from, BubblePosition to) {
    if (pieceAt(to)->isIngredient())
        rating_ += ingredientStepRating * needForPiece(pieceAt(to)->type) * (distanceToExit(from) - distanceToExit(to));
}

double MoveJudge::urgency(const BubbleField& field, const BaseBall& piece, BubblePosition at) {
    int movesLeft = 0; // number of moves until the bomb explodes or the bug attacks
    if (const auto* bomb = dynamic_cast<const CherryBombBall*>(&piece)) {
        movesLeft = bomb->countdownTime();
    } else if (piece.isBug()) {
        // A bug climbs one cell in each move. When it is at the top, it attacks, and no moves are left.
        movesLeft = 1;
        for (int row = 0; row < at.y; ++row)
            if (!field.getCellByPosition({at.x, row}).isClosed()) ++movesLeft;
    } else {
        return 0;
    }
    if (movesLeft <= urgentMoves) return URGENT_RATING * (1 + urgentMoves - movesLeft);
    return 2 * URGENT_RATING / movesLeft; // at most half of URGENT_RATING
}

void MoveJudge::rateMatch(const BubbleCombination& combination) {
    const auto isMatched = [this](BubblePosition at) { return matched_.contains({at.x, at.y}); };
    const bool overlapsLargerMatch = std::ranges::any_of(combination.cellCoordinates, isMatched); // the larger ones come first
    if (overlapsLargerMatch) return;
    rating_ += newPieceRating(combination);
    std::set<const StorageBall*> filledStorages;
    for (const BubblePosition at : combination.cellCoordinates) {
        matched_.insert({at.x, at.y});
        rateRemoval(at);
        for (const BubblePosition beside : neighboursOf(at)) {
            rateObstacleHit(beside);
            const auto part = std::dynamic_pointer_cast<StorageBallPart>(pieceAt(beside));
            const StorageBall* storage = part ? part->storageBall.get() : nullptr;
            if (!storage || !storage->needsItem(combination.ballType, at)) continue;
            // A basket or cauldron collects only one piece of each match, but a pizza can collect several.
            const bool isFirstPiece = filledStorages.insert(storage).second;
            const bool collectsPiece = isFirstPiece || storage->isPizza();
            if (!collectsPiece) continue;
            const double needForStorage = needForPiece(storage->type); // the level may ask the player to fill such storages
            rating_ += storedPieceRating * (1 + needForStorage);
        }
    }
}

// Adds the worth of removing the piece at this place to the rating of the move.
void MoveJudge::rateRemoval(BubblePosition at) {
    if (!removed_.insert({at.x, at.y}).second) return;
    const BaseBall& piece = *pieceAt(at);
    const BubbleCell& cell = field_.getCellByPosition(at);
    rating_ += anyPieceRating + ratingPerRow * at.y + urgency(field_, piece, at) + ingredientRating(at);
    rating_ += targetRating(piece);
    if (cell.isGlass()) rating_ += glassHitRating * needForCell(ObstacleToRemove::GLASS);
    if (cell.isSpiderWeb()) rating_ += obstacleRating(cell);
    if (piece.isSuper()) rateExplosion(piece, at);
}

// Adds the worth of the explosion of a bomb or super vegetable to the rating of the move.
void MoveJudge::rateExplosion(const BaseBall& piece, BubblePosition at) {
    const int subtype = piece.getSubType();
    rating_ += rarePieceRating * needForSpecialPiece(piece.type, subtype); // the level may ask for such bombs
    const bool isLBomb = subtype == BallSubtype::L_BOMB, isTBomb = subtype == BallSubtype::T_BOMB;
    if (!isLBomb && !isTBomb) {
        // The effect of a super vegetable is too complex to predict, so every super vegetable is worth the same.
        rating_ += superVegetableRating;
        return;
    }
    for (int y = 0; y < fieldSize; ++y)
        for (int x = 0; x < fieldSize; ++x) {
            const int across = std::abs(x - at.x), down = std::abs(y - at.y);
            const bool isInCross = across == 0 || down == 0, isNeighbour = across <= 1 && down <= 1;
            const bool explodes = isLBomb ? isInCross : isNeighbour;
            if (explodes) rateExplodedCell({x, y});
        }
}

void MoveJudge::rateExplodedCell(BubblePosition at) {
    const BubbleCell& cell = field_.getCellByPosition(at);
    const BallPtr& piece = pieceAt(at);
    if (piece && piece->isMiniBasket())
        rating_ -= storedPieceRating; // the collected vegetables fall out of the basket
    else if (piece && !cell.isFrozen() && (piece->isOfBaseType() || piece->isFlask()))
        rateRemoval(at);
    else if (!cell.isMushroom())
        rateObstacleHit(at);
}

// Adds the worth of damaging the obstacle at this place to the rating of the move. Obstacles are damaged by matches in
// neighbouring cells and by explosions.
void MoveJudge::rateObstacleHit(BubblePosition at) {
    const BubbleCell& cell = field_.getCellByPosition(at);
    if (cell.isSnowCovered() || !hitObstacles_.insert({at.x, at.y}).second) return;
    const BallPtr& piece = pieceAt(at);
    if (cell.getCellType() == CellType::MUSHROOM_4)
        rating_ += ripeMushroomHitRating;
    else if (OverlayInfo::find(cell.getCellType())->hasTrait(OverlayInfo::BREAKABLE))
        rating_ += obstacleRating(cell) + ingredientRating(at);
    else if (piece && piece->hasHitPoints())
        rating_ += obstacleHitRating + targetHitRating * needForPiece(piece->type);
    else if (piece && piece->isBox() && piece->type != BallType::BOX_BAD)
        rating_ += obstacleHitRating;
}

double MoveJudge::obstacleRating(const BubbleCell& cell) const {
    const double glassBelow = cell.isGlass() ? needForCell(ObstacleToRemove::GLASS) : 0;
    return obstacleHitRating + glassBelow + targetHitRating * needForCell(OverlayInfo::find(cell.getCellType())->levelTargetCode);
}

// Returns how much a gap at this place helps to bring the ingredients in the rows above to an exit.
double MoveJudge::ingredientRating(BubblePosition gap) const {
    double worth = 0;
    for (int row = 0; row < gap.y; ++row)
        for (const int column : {gap.x - 1, gap.x, gap.x + 1}) {
            const BubblePosition at{column, row};
            if (!at.isValid() || !pieceAt(at) || !pieceAt(at)->isIngredient()) continue;
            // An ingredient above the gap falls. An ingredient in a neighbouring column does not fall, but the falling pieces may
            // form a match below this ingredient.
            const bool lowers = column == gap.x && distanceToExit(at) > distanceToExit({column, row + 1});
            worth += (lowers ? ingredientStepRating : possibleIngredientStepRating) * needForPiece(pieceAt(at)->type);
        }
    return worth;
}

// Returns the number of cells to the nearest exit for ingredients. Ingredients fall by themselves, but need a move to go sideways
// or upwards. So cells in these directions count three times.
int MoveJudge::distanceToExit(BubblePosition at) const {
    if (!field_.hasKeyCollectIngredients()) return fieldSize - at.y;
    int shortest = 8 * fieldSize;
    for (int row = 0; row < fieldSize; ++row)
        for (int column = 0; column < fieldSize; ++column) {
            if (field_.cellAt(column, row).keyType != KeyCellType::COLLECT_INGREDIENTS) continue;
            const int sideways = std::abs(column - at.x), down = std::max(0, row - at.y), up = std::max(0, at.y - row);
            shortest = std::min(shortest, down + 3 * (sideways + up));
        }
    return shortest;
}

} // namespace hollyfen
