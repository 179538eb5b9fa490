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

constexpr int size = FieldMeasures::FIELD_SIZE;

// How much each effect of a move is worth. For comparison: a vegetable that is a target of the level is worth about 1.
constexpr double anyPiece = 0.1;
constexpr double perRowDown = 0.01; // added for each row above a removed piece: the lower the piece, the more pieces fall
constexpr double rarePiece = 5;     // a bug, flask, bomb or super vegetable that is a target of the level
constexpr double newPower = 3, superPower = 10;
constexpr double glassHit = 2, wantedHit = 2.5, obstacleHit = 0.7, ripeMushroomHit = -3;
constexpr double stepOut = 2.5, stirring = 0.4, stored = 3, chrysalis = 3, butterfly = 6;
constexpr int nearlyOut = 3; // a cherry bomb or bug is urgent if it ends the level in this many moves or fewer

// Returns how much the player needs pieces for this target. The more pieces are missing, the higher the result.
double need(const std::string& key) {
    const auto& targets = levelTargets().elements();
    const auto item = std::ranges::find(targets, key, &RequiredItemVO::key);
    if (item == targets.end()) return 0;
    if (levelTargets().isBossMode()) return 1;
    return item->isMet() ? 0 : 1.5 - double(item->count) / item->target;
}
double needOfPiece(int code) { return need(LevelTargets::getQuestBallKey(code)); }
double needOfCell(int code) { return need(LevelTargets::getQuestCellKey(code)); }

std::vector<BubblePosition> neighboursOf(BubblePosition at) {
    std::vector<BubblePosition> found{{at.x - 1, at.y}, {at.x + 1, at.y}, {at.x, at.y - 1}, {at.x, at.y + 1}};
    std::erase_if(found, [](BubblePosition beside) { return !beside.isValid(); });
    return found;
}

double worthOfMaking(const BubbleCombination& combination) {
    if (combination.generate == -1) return 0;
    if (combination.generate == BallSubtype::WORM_TRANFORM_2) return chrysalis * needOfPiece(BallType::WORM);
    if (combination.generate == BallSubtype::WORM_TRANFORM_3) return butterfly * needOfPiece(BallType::WORM);
    return newPower + rarePiece * needOfPiece(BallPrimeType::fromComplex(combination.ballType, combination.generate).prime);
}

} // namespace

MoveJudge::MoveJudge(const BubbleField& field, const LevelPlayer::Move& move) : field_(field), swapped_(field.cloneFieldCells()) {
    const BubblePosition first{move.column, move.row};
    const BubblePosition second{first.x + !move.down, first.y + move.down};
    std::swap(swapped_[first.y][first.x], swapped_[second.y][second.x]);
    for (const auto& [from, to] : {std::pair{first, second}, {second, first}})
        if (pieceAt(to)->isIngredient()) worth_ += stepOut * needOfPiece(pieceAt(to)->type) * (wayOut(from) - wayOut(to));
    for (const BubbleCombinationPattern& pattern : BubbleCombinationAlt::PATTERNS | std::views::reverse)
        for (int y = std::max(0, move.row - pattern.height + 1); y <= std::min(second.y, size - pattern.height); ++y)
            for (int x = std::max(0, move.column - pattern.width + 1); x <= std::min(second.x, size - pattern.width); ++x)
                if (const auto found = BubbleCombinationAlt::searchForCombination(pattern, swapped_, x, y)) match(*found);
}

double MoveJudge::danger(const BubbleField& field, const BaseBall& piece, BubblePosition at) {
    int movesLeft = 1;
    if (const auto* bomb = dynamic_cast<const CherryBombBall*>(&piece))
        movesLeft = bomb->countdownTime();
    else if (piece.isBug())
        for (int row = 0; row < at.y; ++row) movesLeft += !field.getCellByPosition({at.x, row}).isClosed();
    else
        return 0;
    return movesLeft <= nearlyOut ? URGENT * (1 + nearlyOut - movesLeft) : 2 * URGENT / movesLeft;
}

void MoveJudge::match(const BubbleCombination& combination) {
    const auto isMatched = [this](BubblePosition at) { return matched_.contains({at.x, at.y}); };
    if (std::ranges::any_of(combination.cellCoordinates, isMatched)) return;
    worth_ += worthOfMaking(combination);
    std::set<const StorageBall*> fed;
    for (const BubblePosition at : combination.cellCoordinates) {
        matched_.insert({at.x, at.y});
        take(at);
        for (const BubblePosition beside : neighboursOf(at)) {
            knock(beside);
            const auto part = std::dynamic_pointer_cast<StorageBallPart>(pieceAt(beside));
            const StorageBall* storage = part ? part->storageBall.get() : nullptr;
            if (storage && storage->wants(combination.ballType, at) && (storage->isPizza() || fed.insert(storage).second))
                worth_ += stored * (1 + needOfPiece(storage->type));
        }
    }
}

// Adds the worth of removing the piece at this place to the rating of the move.
void MoveJudge::take(BubblePosition at) {
    if (!taken_.insert({at.x, at.y}).second) return;
    const BaseBall& piece = *pieceAt(at);
    const BubbleCell& cell = field_.getCellByPosition(at);
    const double count = piece.isBug() ? rarePiece : 1 + piece.extraValueTotal();
    worth_ += anyPiece + perRowDown * at.y + danger(field_, piece, at) + worthToIngredients(at);
    if (piece.isFlask())
        worth_ += rarePiece * needOfPiece(piece.type == BallType::FLASK_RED ? BallType::SHIVERS_RED : BallType::SHIVERS_GREEN);
    else
        worth_ += count * needOfPiece(LevelTargets::countedAs(piece));
    if (cell.isGlass()) worth_ += glassHit * needOfCell(CellTarget::GLASS);
    if (cell.isSpiderWeb()) worth_ += worthOfCover(cell);
    if (piece.isSuper()) fire(piece, at);
}

// Adds the worth of the explosion of a bomb or super vegetable to the rating of the move.
void MoveJudge::fire(const BaseBall& piece, BubblePosition at) {
    const int power = piece.getSubType();
    worth_ += rarePiece * needOfPiece(BallPrimeType::fromComplex(piece.type, power).prime);
    if (power != BallSubtype::L_BOMB && power != BallSubtype::T_BOMB) {
        // The effect of a super vegetable is too complex to predict, so every super vegetable is worth the same.
        worth_ += superPower;
        return;
    }
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const int across = std::abs(x - at.x), down = std::abs(y - at.y);
            if (power == BallSubtype::L_BOMB ? across == 0 || down == 0 : across <= 1 && down <= 1) blast({x, y});
        }
}

void MoveJudge::blast(BubblePosition at) {
    const BubbleCell& cell = field_.getCellByPosition(at);
    const BallPtr& piece = pieceAt(at);
    if (piece && piece->isMiniBasket())
        worth_ -= stored;
    else if (piece && !cell.isFrozen() && (piece->isOfBaseType() || piece->isFlask()))
        take(at);
    else if (!cell.isMushroom())
        knock(at);
}

// Adds the worth of damaging the obstacle at this place to the rating of the move. Obstacles are damaged by matches in
// neighbouring cells and by explosions.
void MoveJudge::knock(BubblePosition at) {
    const BubbleCell& cell = field_.getCellByPosition(at);
    if (cell.isSnowCovered() || !knocked_.insert({at.x, at.y}).second) return;
    const BallPtr& piece = pieceAt(at);
    if (cell.getCellType() == CellType::MUSHROOM_4)
        worth_ += ripeMushroomHit;
    else if (OverlayCode::find(cell.getCellType())->is(OverlayCode::WEARS_AWAY))
        worth_ += worthOfCover(cell) + worthToIngredients(at);
    else if (piece && piece->wearsAway())
        worth_ += obstacleHit + wantedHit * needOfPiece(piece->type);
    else if (piece && piece->isBox() && piece->type != BallType::BOX_BAD)
        worth_ += obstacleHit;
}

double MoveJudge::worthOfCover(const BubbleCell& cell) const {
    const double glassBelow = cell.isGlass() ? needOfCell(CellTarget::GLASS) : 0;
    return obstacleHit + glassBelow + wantedHit * needOfCell(OverlayCode::find(cell.getCellType())->target);
}

// Returns how much a gap at this place helps to bring the ingredients in the rows above to an exit.
double MoveJudge::worthToIngredients(BubblePosition gap) const {
    double worth = 0;
    for (int row = 0; row < gap.y; ++row)
        for (const int column : {gap.x - 1, gap.x, gap.x + 1}) {
            const BubblePosition at{column, row};
            if (!at.isValid() || !pieceAt(at) || !pieceAt(at)->isIngredient()) continue;
            // An ingredient above the gap falls. An ingredient in a neighbouring column does not fall, but the falling pieces may
            // form a match below this ingredient.
            const bool lowers = column == gap.x && wayOut(at) > wayOut({column, row + 1});
            worth += (lowers ? stepOut : stirring) * needOfPiece(pieceAt(at)->type);
        }
    return worth;
}

// Returns the number of cells to the nearest exit for ingredients. Ingredients fall by themselves, but need a move to go sideways
// or upwards. So cells in these directions count three times.
int MoveJudge::wayOut(BubblePosition at) const {
    if (!field_.hasKeyCollectIngredients()) return size - at.y;
    int shortest = 8 * size;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            if (field_.cellAt(column, row).keyType != KeyCellType::COLLECT_INGREDIENTS) continue;
            const int down = row - at.y;
            shortest = std::min(shortest, 3 * std::abs(column - at.x) + (down < 0 ? -3 * down : down));
        }
    return shortest;
}

} // namespace hollyfen
