#include "base/log/Log.h"
#include "level/animations/BoxExplosionAnimation.h"
#include "level/animations/GreenFlaskExplosionAnimation.h"
#include "level/animations/RedFlaskExplosionAnimation.h"
#include "level/animations/powers/LBombAnimation.h"
#include "level/animations/powers/SuperAubergineAnimation.h"
#include "level/animations/powers/SuperMelonAnimation.h"
#include "level/animations/powers/SuperPepperAnimation.h"
#include "level/animations/powers/SuperPumpkinAnimation.h"
#include "level/animations/powers/SuperTomatoAnimation.h"
#include "level/animations/powers/SuperWaterwelonAnimation.h"
#include "level/animations/powers/TBombAnimation.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "level/field/BubbleMatch.h"
#include "level/mechanics/IngredientsManager.h"
#include "level/mechanics/MegaHarvest.h"
#include "level/mechanics/PraiseManager.h"
#include "runtime/data/Random.h"

#include <algorithm>
#include <cstdlib>

// Determines which cells are affected by special pieces, flasks, boxes and ripe mushrooms, and plays the animations of these
// effects.
namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr int affectedCellCount = 3; // number of cells that a super pepper or a ripe mushroom affects
constexpr int maxTries = 7;          // for the random choice of a vegetable that is on the field

struct RunningPowerAnimations : LevelPart {
    int count = 0; // number of effect animations that are playing; BubbleAnimator is paused until all have ended
};

using Area = std::vector<BubblePosition>;

template <class Test>
Area positionsWhere(const CellGrid& cells, Test test) {
    Area area;
    for (const auto& row : cells)
        for (const BubbleCell* cell : row)
            if (test(*cell)) area.push_back(cell->pos());
    return area;
}

// Returns the cells that are not empty and pass the test, without `position` itself. The test gets the distance from `position`
// in columns and rows.
template <class Test>
Area occupiedPositionsWhere(const CellGrid& cells, BubblePosition position, Test test) {
    return positionsWhere(cells, [&](const BubbleCell& cell) {
        return cell.isNonEmpty() && cell.pos() != position && test(cell.x - position.x, cell.y - position.y);
    });
}

// Returns the cells whose distance from `position` is at most `maxDistance` in both directions.
Area squareAround(const CellGrid& cells, BubblePosition position, int maxDistance) {
    return occupiedPositionsWhere(
        cells, position, [maxDistance](int dx, int dy) { return std::abs(dx) <= maxDistance && std::abs(dy) <= maxDistance; });
}

// Returns the cells in the row of `position`, without `position` itself. On both sides, the nearest cell comes first.
Area rowThrough(BubblePosition position) {
    Area area;
    for (int x = position.x - 1; x >= 0; --x) area.push_back({x, position.y});
    for (int x = position.x + 1; x < fieldSize; ++x) area.push_back({x, position.y});
    return area;
}

Area columnThrough(BubblePosition position) {
    Area area;
    for (int y = position.y - 1; y >= 0; --y) area.push_back({position.x, y});
    for (int y = position.y + 1; y < fieldSize; ++y) area.push_back({position.x, y});
    return area;
}

Area rowAndColumnThrough(BubblePosition position) {
    Area area = rowThrough(position);
    std::ranges::copy(columnThrough(position), std::back_inserter(area));
    return area;
}

// Called when a special piece takes effect that collects all vegetables of one type, for example all tomatoes. Chooses the type
// at random, and returns the cells of these vegetables. `position` is the cell of the special piece itself and is not in the
// list.
Area vegetablesOfRandomType(const CellGrid& cells, BubblePosition position) {
    // If there is no vegetable of the chosen type, try another type.
    for (int attempt = 0; attempt < maxTries; ++attempt) {
        const int type = 1 + rt::gameplayRandom().integerBelow(BallType::BASE_TYPES_TOTAL); // the types are numbered from 1 to 6

        // Skip the pieces that the booster "cat" is already collecting.
        const Area area = positionsWhere(cells, [&](const BubbleCell& cell) {
            return cell.ball() && cell.ball()->type == type && !cell.ball()->affectedByCatBooster && cell.pos() != position;
        });
        if (!area.empty()) return area;
    }
    return {};
}

Area positionsOf(const BubbleField::Cells& cells, int count) {
    Area area;
    for (std::size_t i = 0; i < cells.size() && int(i) < count; ++i) area.push_back(cells[i]->pos());
    return area;
}

// Chooses random cells from the list, but never the cell at `excluded`.
Area randomPositionsExcept(BubblePosition excluded, BubbleField::Cells cells, int count) {
    std::erase_if(cells, [&](const BubbleCell* cell) { return cell->pos() == excluded; });
    rt::gameplayRandom().shuffle(cells);
    return positionsOf(cells, count);
}

// Returns the number of cells that this kind of flask or box affects. Returns 0 if the level does not supply this kind.
int affectedCellCountOf(int kind) {
    const IngredientsManager* supply = BubbleField::getInstance()->gameData.getIngredientsManager();
    return supply ? supply->getIngredientCargo(kind) : 0;
}

// Plays the animation of a special piece, flask or box that takes effect. `area`: the cells that it affects. `phase`: only for
// the super watermelon, which has two animations.
template <class Animation, class... Phase>
void playAnimation(BubbleCell& cell, Area area, Phase... phase) {
    const auto animation = makeAnimation<Animation>(cell, std::move(area));

    // Pause BubbleAnimator, so that it does not start to move other pieces. Several effects can play at the same time, so count
    // them.
    RunningPowerAnimations& running = levelPart<RunningPowerAnimations>();
    ++running.count;
    BubbleAnimator::setPaused(true);

    // When the last effect has ended, let BubbleAnimator continue.
    animation->on(SuperPowerAnimation::COMPLETE, &running, [&running] {
        --running.count;
        if (running.count == 0) BubbleAnimator::setPaused(false);
    });
    animation->start(phase...);
}

struct BadBoxExplosionAnimation : BoxExplosionAnimation {
    static constexpr bool throwsBrightClouds = false;
    BadBoxExplosionAnimation(BubbleCell& cell, Area area) : BoxExplosionAnimation(cell, std::move(area), throwsBrightClouds) {}
};

// Called when a special piece, a flask or a box takes effect. Plays the animation for this kind of piece. Returns false if there
// is no such animation. `cell` contains the piece, and `area` is the list of the cells that it affects.
bool playPowerAnimation(BubbleCell& cell, int kind, Area area) {
    switch (kind) {
    // A super watermelon explodes twice. After the first explosion, it is a timer bomb.
    case BaseBall::SUPERBOMB_WATERMELON:
        playAnimation<SuperWaterwelonAnimation>(cell, area, SuperWaterwelonAnimation::PULL_IN);
        break;
    case BaseBall::TIMER_BOMB_WATERMELON:
        playAnimation<SuperWaterwelonAnimation>(cell, area, SuperWaterwelonAnimation::EXPLODE);
        break;

    // The other special pieces.
    case BaseBall::SUPERBOMB_AUBERGINE: playAnimation<SuperAubergineAnimation>(cell, area); break;
    case BaseBall::SUPERBOMB_MELON: playAnimation<SuperMelonAnimation>(cell, area); break;
    case BaseBall::SUPERBOMB_PUMPKIN: playAnimation<SuperPumpkinAnimation>(cell, area); break;
    case BaseBall::SUPERBOMB_PEPPER: playAnimation<SuperPepperAnimation>(cell, area); break;
    case BaseBall::SUPERBOMB_TOMATO: playAnimation<SuperTomatoAnimation>(cell, area); break;
    case BaseBall::L_BOMB: playAnimation<LBombAnimation>(cell, area); break;
    case BaseBall::T_BOMB: playAnimation<TBombAnimation>(cell, area); break;

    // Flasks and boxes. All boxes except the bad box have the same animation.
    case BallType::FLASK_RED: playAnimation<RedFlaskExplosionAnimation>(cell, area); break;
    case BallType::FLASK_GREEN: playAnimation<GreenFlaskExplosionAnimation>(cell, area); break;
    case BallType::BOX_BAD: playAnimation<BadBoxExplosionAnimation>(cell, area); break;
    default:
        if (!BallType::isBoxType(kind)) return false;
        playAnimation<BoxExplosionAnimation>(cell, area);
    }
    return true;
}

// Called when a special piece, for example an L bomb, takes effect at `position`. Returns the cells that it affects, without
// `position` itself. `subtype` is the kind of special piece.
Area cellsAffectedBySpecialPiece(const CellGrid& cells, int subtype, BubblePosition position) {
    // These two tests get the distance between a cell and `position`, in columns and rows.
    const auto isAnywhere = [](int, int) { return true; };
    const auto isInNearRowOrColumn = [](int dx, int dy) { return std::abs(dx) <= 1 || std::abs(dy) <= 1; };

    switch (subtype) {
    case BaseBall::STRIPE_HORIZONTAL: return rowThrough(position);
    case BaseBall::STRIPE_VERTICAL: return columnThrough(position);
    // The row and the column.
    case BaseBall::L_BOMB: return rowAndColumnThrough(position);
    // 3 by 3 cells.
    case BaseBall::T_BOMB: return squareAround(cells, position, 1);
    // 5 by 5 cells.
    case BaseBall::SUPERBOMB_WATERMELON:
    case BaseBall::TIMER_BOMB_WATERMELON: return squareAround(cells, position, 2);
    // Three rows and three columns.
    case BaseBall::SUPERBOMB_TOMATO: return occupiedPositionsWhere(cells, position, isInNearRowOrColumn);
    // All vegetables of a random type.
    case BaseBall::SUPERBOMB:
    case BaseBall::SUPERBOMB_AUBERGINE: return vegetablesOfRandomType(cells, position);
    // The whole field.
    case BaseBall::SUPERBOMB_MELON:
    case BaseBall::SUPERBOMB_PUMPKIN: return occupiedPositionsWhere(cells, position, isAnywhere);
    // Three random cells.
    case BaseBall::SUPERBOMB_PEPPER:
        return randomPositionsExcept(position, BubbleField::getInstance()->getSuperPepperTargetCandidates(), affectedCellCount);
    default: return {};
    }
}

} // namespace

// `kind` is the code of the piece or mushroom that takes effect at `position`. All these codes are different: special pieces have
// codes below 30 (their subtype), a ripe mushroom has the code 65, and flasks and boxes have codes from 800 on (their type).
std::vector<BubblePosition> BubbleMatch::getCellsAffectedBySuperPower(const CellGrid& cells, int kind, BubblePosition position) {
    const BubbleField& field = *BubbleField::getInstance();
    const bool isRipeMushroom = kind == BubbleCell::MUSHROOM_INFECTION_PHASE;
    if (isRipeMushroom) return randomPositionsExcept(position, field.getMushroomCandidates(), affectedCellCount);
    if (BallType::isFlaskType(kind)) return positionsOf(field.getFlaskTargetCandidates(kind), affectedCellCountOf(kind));
    if (BallType::isBoxType(kind)) return positionsOf(field.getBoxTargetCandidates(kind), affectedCellCountOf(kind));
    return cellsAffectedBySpecialPiece(cells, kind, position);
}

void BubbleMatch::startSuperPowerAnimation(BubbleCell& cell, int kind, std::vector<BubblePosition> area) {
    if (BallType::isBoxType(kind) && !MegaHarvest::isActive())
        Log::i(kind >= BallType::BOX_SUPER ? "Quests merge, need implement in to mobile, QuestEvent.OPEN_QUESTION_BOX"
                                           : "Quests merge, need implement in to mobile, QuestEvent.OPEN_BOX");
    const bool wasPlayed = playPowerAnimation(cell, kind, std::move(area));
    if (wasPlayed) PraiseManager::getInstance().praiseSuperElement(kind);
}

} // namespace hollyfen
