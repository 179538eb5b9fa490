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
constexpr int randomTargetCount = 3; // number of cells that a super pepper or a ripe mushroom affects
constexpr int maxAubergineTries = 7;

struct RunningPowers : LevelPart {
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

Area squareAround(const CellGrid& cells, BubblePosition position, int reach) {
    return occupiedPositionsWhere(cells, position,
                                  [reach](int dx, int dy) { return std::abs(dx) <= reach && std::abs(dy) <= reach; });
}

// Returns the cells in the row or column of `position`, without `position` itself. In both directions, the nearest cell comes
// first.
Area lineThrough(BubblePosition position, bool alongRow) {
    Area area;
    const int start = alongRow ? position.x : position.y;
    const auto push = [&](int i) { area.push_back(alongRow ? BubblePosition{i, position.y} : BubblePosition{position.x, i}); };
    for (int i = start - 1; i >= 0; --i) push(i);
    for (int i = start + 1; i < fieldSize; ++i) push(i);
    return area;
}

Area crossThrough(BubblePosition position) {
    Area area = lineThrough(position, true);
    std::ranges::copy(lineThrough(position, false), std::back_inserter(area));
    return area;
}

Area positionsOfRandomVegetable(const CellGrid& cells, BubblePosition position) {
    for (int draw = 0; draw < maxAubergineTries; ++draw) {
        const int type = 1 + rt::gameplayRandom().integerBelow(BallType::BASE_TYPES_TOTAL);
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

Area randomPositionsOf(BubbleField::Cells cells, BubblePosition position) {
    std::erase_if(cells, [&](const BubbleCell* cell) { return cell->pos() == position; });
    rt::gameplayRandom().shuffle(cells);
    return positionsOf(cells, randomTargetCount);
}

// Returns the number of cells that this kind of flask or box affects. Returns 0 if the level does not supply this kind.
int affectedCellCountOf(int kind) {
    const IngredientsManager* supply = BubbleField::getInstance()->gameData.getIngredientsManager();
    return supply ? supply->getIngredientCargo(kind) : 0;
}

template <class Animation, class... Args>
std::shared_ptr<SuperPowerAnimation> playAnimation(BubbleCell& cell, Area area, Args... phase) {
    const auto animation = makeAnimation<Animation>(cell, std::move(area));
    RunningPowers& running = levelPart<RunningPowers>();
    ++running.count;
    BubbleAnimator::setPaused(true);
    animation->on(SuperPowerAnimation::COMPLETE, &running, [&running] {
        if (--running.count == 0) BubbleAnimator::setPaused(false);
    });
    animation->start(phase...);
    return animation;
}

struct BadBoxExplosionAnimation : BoxExplosionAnimation {
    BadBoxExplosionAnimation(BubbleCell& cell, Area area) : BoxExplosionAnimation(cell, std::move(area), false) {}
};

bool playPower(BubbleCell& cell, int kind, Area area) {
    switch (kind) {
    case BaseBall::SUPERBOMB_WATERMELON:
        return bool(playAnimation<SuperWaterwelonAnimation>(cell, area, SuperWaterwelonAnimation::ABSORB));
    case BaseBall::TIMER_BOMB_WATERMELON:
        return bool(playAnimation<SuperWaterwelonAnimation>(cell, area, SuperWaterwelonAnimation::EXPLODE));
    case BaseBall::SUPERBOMB_AUBERGINE: return bool(playAnimation<SuperAubergineAnimation>(cell, area));
    case BaseBall::SUPERBOMB_MELON: return bool(playAnimation<SuperMelonAnimation>(cell, area));
    case BaseBall::SUPERBOMB_PUMPKIN: return bool(playAnimation<SuperPumpkinAnimation>(cell, area));
    case BaseBall::SUPERBOMB_PEPPER: return bool(playAnimation<SuperPepperAnimation>(cell, area));
    case BaseBall::SUPERBOMB_TOMATO: return bool(playAnimation<SuperTomatoAnimation>(cell, area));
    case BaseBall::L_BOMB: return bool(playAnimation<LBombAnimation>(cell, area));
    case BaseBall::T_BOMB: return bool(playAnimation<TBombAnimation>(cell, area));
    case BallType::FLASK_RED: return bool(playAnimation<RedFlaskExplosionAnimation>(cell, area));
    case BallType::FLASK_GREEN: return bool(playAnimation<GreenFlaskExplosionAnimation>(cell, area));
    case BallType::BOX_BAD: return bool(playAnimation<BadBoxExplosionAnimation>(cell, area));
    default: return BallType::isBoxType(kind) && playAnimation<BoxExplosionAnimation>(cell, area);
    }
}

} // namespace

std::vector<BubblePosition> BubbleMatch::getCellsAffectedBySuperPower(const CellGrid& cells, int kind, BubblePosition position) {
    const BubbleField& field = *BubbleField::getInstance();
    switch (kind) {
    case BaseBall::STRIPE_HORIZONTAL: return lineThrough(position, true);
    case BaseBall::STRIPE_VERTICAL: return lineThrough(position, false);
    case BaseBall::L_BOMB: return crossThrough(position);
    case BaseBall::T_BOMB: return squareAround(cells, position, 1);
    case BaseBall::SUPERBOMB_WATERMELON:
    case BaseBall::TIMER_BOMB_WATERMELON: return squareAround(cells, position, 2);
    case BaseBall::SUPERBOMB_TOMATO:
        return occupiedPositionsWhere(cells, position, [](int dx, int dy) { return std::abs(dx) <= 1 || std::abs(dy) <= 1; });
    case BaseBall::SUPERBOMB:
    case BaseBall::SUPERBOMB_AUBERGINE: return positionsOfRandomVegetable(cells, position);
    case BaseBall::SUPERBOMB_MELON:
    case BaseBall::SUPERBOMB_PUMPKIN: return occupiedPositionsWhere(cells, position, [](int, int) { return true; });
    case BaseBall::SUPERBOMB_PEPPER: return randomPositionsOf(field.getSuperPepperTargetCandidates(), position);
    case BubbleCell::MUSHROOM_INFECTION_PHASE: return randomPositionsOf(field.getMushroomCandidates(), position);
    default: break;
    }
    if (BallType::isFlaskType(kind)) return positionsOf(field.getFlaskTargetCandidates(kind), affectedCellCountOf(kind));
    if (BallType::isBoxType(kind)) return positionsOf(field.getBoxTargetCandidates(kind), affectedCellCountOf(kind));
    return {};
}

void BubbleMatch::startSuperPowerAnimation(BubbleCell& cell, int kind, std::vector<BubblePosition> area) {
    if (BallType::isBoxType(kind) && !MegaHarvest::isActive())
        Log::i(kind >= BallType::BOX_SUPER ? "Quests merge, need implement in to mobile, QuestEvent.OPEN_QUESTION_BOX"
                                           : "Quests merge, need implement in to mobile, QuestEvent.OPEN_BOX");
    if (playPower(cell, kind, std::move(area))) PraiseManager::getInstance().praiseSuperElement(kind);
}

} // namespace hollyfen
