#include "level/mechanics/IngredientsManager.h"

#include "data/BallType.h"
#include "data/KeyCellType.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {

// Returns true if a piece of this type can enter the field through a cell with this KeyCellType.
bool matchesKeyType(int type, int keyType) {
    switch (keyType) {
    case KeyCellType::DROP_PEPPERBOXES: return type == BallType::PEPPERBOX;
    case KeyCellType::DROP_FLASKS: return BallType::isFlaskType(type);
    case KeyCellType::DROP_BOXES: return BallType::isBoxType(type);
    default: return true;
    }
}

} // namespace

IngredientsManager::IngredientsManager(const std::vector<LevelData::PieceSupply>& supplies,
                                       const LevelData::Requirements& targets) {
    for (const auto& [type, periodInMoves, minCount, affectedCellCount] : supplies) {
        const auto target = std::ranges::find(targets, type, &RequiredItemVO::primeType);
        const int requiredCount = target == targets.end() ? 0 : target->requiredCount;
        ingredientKinds_.emplace_back(type, requiredCount, periodInMoves, minCount, affectedCellCount);
    }
}

void IngredientsManager::reset() {
    for (IngredientConfiguration& kind : ingredientKinds_) kind.reset();
    updateQueue();
}

void IngredientsManager::updateTurn(int moves) {
    if (moves == turn_) return;
    turn_ = moves;
    updateQueue();
}

void IngredientsManager::addIngredientCreated(int type) {
    const auto kind = std::ranges::find(ingredientKinds_, type, &IngredientConfiguration::type);
    if (kind == ingredientKinds_.end()) return;
    kind->countNewPiece(turn_);
    updateQueue();
}

void IngredientsManager::addIngredientCollected(int type) {
    const auto kind = std::ranges::find(ingredientKinds_, type, &IngredientConfiguration::type);
    if (kind == ingredientKinds_.end()) return;
    ++kind->collected;
    updateQueue();
}

int IngredientsManager::countToCreate(const IngredientConfiguration& kind) const {
    const int onField = kind.created - kind.collected;
    const int due = kind.countToCreate(onField, turn_);
    // Do not create more pepperboxes than the player must collect.
    return kind.type == BallType::PEPPERBOX ? std::min(due, kind.required - kind.created) : due;
}

// The queue contains each type as often as the level should create a piece of this type now.
void IngredientsManager::updateQueue() {
    queue_.clear();
    for (const IngredientConfiguration& kind : ingredientKinds_) {
        const int due = std::max(0, countToCreate(kind));
        queue_.insert(queue_.end(), std::size_t(due), kind.type);
    }
    rt::gameplayRandom().shuffle(queue_);
}

int IngredientsManager::getCertainTypeOfIngredientToAdd(int keyType) {
    const auto next = std::ranges::find_if(queue_, [keyType](int type) { return matchesKeyType(type, keyType); });
    if (next == queue_.end()) return 0;
    const int type = *next;
    queue_.erase(next);
    return type;
}

int IngredientsManager::getIngredientCargo(int type) const {
    const auto kind = std::ranges::find(ingredientKinds_, type, &IngredientConfiguration::type);
    return kind == ingredientKinds_.end() ? 0 : kind->affectedCellCount;
}

} // namespace hollyfen
