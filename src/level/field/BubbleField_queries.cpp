#include "base/log/Log.h"
#include "data/BallPrimeType.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/balls/storages/CauldronBall.h"
#include "level/balls/storages/StorageBall.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "runtime/data/Random.h"

#include <algorithm>
#include <cmath>

// Queries about cells and pieces.
namespace hollyfen {

namespace {

struct Direction {
    int degrees, dx, dy;
};
constexpr Direction DIRECTION_DELTAS[] = {{0, 0, -1},  {45, 1, -1},  {90, 1, 0},   {135, 1, 1},
                                          {180, 0, 1}, {225, -1, 1}, {270, -1, 0}, {315, -1, -1}};

bool isOfType(const BallPtr& ball, int type, int subtype) {
    return ball && (type == BubbleField::ANY || ball->type == type) &&
           (subtype == BubbleField::ANY || ball->getSubType() == subtype);
}

// Determines where the cells come whose vegetable is a target of the level.
enum class TargetsCome { First, Last };

// Sorts cells for a flask or a box, which changes the vegetables in the first cells. `placeOfTargets` decides whether vegetables
// that are targets of the level come first or last. Apart from this, the order is random.
BubbleField::Cells sortTargetCellsByQuestPriority(const BubbleField::Cells& cells, TargetsCome placeOfTargets) {
    // Divide the cells into the two groups.
    BubbleField::Cells targets, others;
    for (BubbleCell* cell : cells) {
        const bool isTarget = levelTargets().checkPrimitiveTypeRequiredForQuest(cell->ball()->type);
        (isTarget ? targets : others).push_back(cell);
    }

    // Shuffle each group, and put one behind the other.
    const bool targetsFirst = placeOfTargets == TargetsCome::First;
    BubbleField::Cells& first = targetsFirst ? targets : others;
    BubbleField::Cells& last = targetsFirst ? others : targets;
    rt::gameplayRandom().shuffle(first);
    rt::gameplayRandom().shuffle(last);
    std::ranges::copy(last, std::back_inserter(first));
    return first;
}

template <class List, class Text>
std::string join(const List& list, Text text) {
    std::string line;
    for (const auto& item : list) line += (line.empty() ? "" : ",") + text(item);
    return line;
}

std::string textOf(const BallPtr& ball) { return ball ? ball->toString() : "null"; }
std::string textOf(const LevelData::TileMap& map) {
    return join(map, [](const std::vector<int>& row) { return join(row, [](int code) { return std::to_string(code); }); });
}

} // namespace

BubbleCell* BubbleField::getCellByCoords(rt::Point stagePoint) const {
    const rt::Point pointInField = toLocal(stagePoint);
    const BubblePosition position{int(std::floor(pointInField.x / BubbleCell::CELL_SIZE)),
                                  int(std::floor(pointInField.y / BubbleCell::CELL_SIZE))};
    return position.isValid() ? &getCellByPosition(position) : nullptr;
}

bool BubbleField::hasAnyBallOfType(int type, int subtype) const {
    return std::ranges::any_of(cells_, [&](const auto& cell) { return isOfType(cell->ball(), type, subtype); });
}

BubbleField::Cells BubbleField::getCellsWithBallsOfType(int type, int subtype) const {
    Cells found;
    for (int column = 0; column < FIELD_SIZE; ++column)
        for (int row = 0; row < FIELD_SIZE; ++row)
            if (isOfType(getBallByPosition(column, row), type, subtype)) found.push_back(&cellAt(column, row));
    return found;
}

int BubbleField::getBombsCount() const {
    return int(std::ranges::count_if(
        cells_, [](const auto& cell) { return cell->ball() && !cell->isFrozen() && cell->ball()->isSuper(); }));
}

// A cauldron is a piece that collects vegetables and brews a potion from them. Returns true if a cauldron on the field is
// boiling. The sound of boiling then continues.
bool BubbleField::hasAnyBoilingCauldron() const {
    for (const auto& cell : cells_) {
        // The result of the cast is null if the cell is empty or contains another piece.
        const auto cauldron = std::dynamic_pointer_cast<CauldronBall>(cell->ball());
        if (!cauldron || !cauldron->isBoiling()) continue;
        Log::i("found boiling cauldron at :", cell->toString());
        return true;
    }
    return false;
}

int BubbleField::getCountByType(int overlay) const {
    return int(std::ranges::count_if(cells_, [overlay](const auto& cell) { return cell->getCellType() == overlay; }));
}

BubbleField::Cells BubbleField::getEffectTargetCandidates(CellCondition test) const {
    Cells found;
    for (const auto& cell : cells_)
        if (test(*cell)) found.push_back(cell.get());
    return found;
}

// Dark magic is harmful and prefers vegetables that are targets of the level. Light magic is helpful and prefers other
// vegetables.
BubbleField::Cells BubbleField::getDarkMagicTargetCandidates() const {
    return sortTargetCellsByQuestPriority(getEffectTargetCandidates(BubbleCell::isVulnerableToDarkMagic), TargetsCome::First);
}
BubbleField::Cells BubbleField::getLightMagicTargetCandidates() const {
    return sortTargetCellsByQuestPriority(getEffectTargetCandidates(BubbleCell::isVulnerableToLightMagic), TargetsCome::Last);
}

BubbleField::Cells BubbleField::getFlaskTargetCandidates(int flask) const {
    if (!BallType::isFlaskType(flask)) return {};
    return flask == BallType::FLASK_RED ? getDarkMagicTargetCandidates() : getLightMagicTargetCandidates();
}

BubbleField::Cells BubbleField::getBoxTargetCandidates(int box) const {
    if (!BallType::isBoxType(box)) return {};
    return box == BallType::BOX_BAD ? getDarkMagicTargetCandidates() : getLightMagicTargetCandidates();
}

// Returns the cells directly below, above and beside the given cells. Each neighbour is in the list only once.
BubbleField::Cells BubbleField::getAdjacentCells(const Cells& cells) const {
    constexpr int below = 180, right = 90, above = 0, left = 270; // degrees
    Cells neighbours;
    for (const BubbleCell* cell : cells) {
        // Keep this order of directions, because the game chooses random cells from the list.
        for (const int direction : {below, right, above, left}) {
            // The line contains all cells from here to the edge of the field. Its first cell is the neighbour.
            const Cells line = getCellsInDirection(cell->pos(), direction);
            if (line.empty()) continue; // the cell lies at this edge of the field
            BubbleCell* const neighbour = line.front();

            const bool isNew = std::ranges::find(neighbours, neighbour) == neighbours.end();
            if (isNew) neighbours.push_back(neighbour);
        }
    }
    return neighbours;
}

BubbleField::Cells BubbleField::getCellsSnowFree(const Cells& cells) {
    Cells found = cells;
    std::erase_if(found, [](const BubbleCell* cell) { return cell->isSnowCovered(); });
    return found;
}

// Returns all cells between `position` and the edge of the field, the nearest cell first. The cell at `position` is not in the
// list. `degrees` is the direction: 0 is up, 45 is up and right, 90 is right.
BubbleField::Cells BubbleField::getCellsInDirection(BubblePosition position, int degrees) const {
    const Direction& direction = *std::ranges::find(DIRECTION_DELTAS, degrees, &Direction::degrees);

    // Go from cell to cell until the position is outside the field.
    Cells found;
    for (;;) {
        position.setTo(position.x + direction.dx, position.y + direction.dy);
        if (!position.isValid()) return found;
        found.push_back(&getCellByPosition(position));
    }
}

BubbleField::Cells BubbleField::getCellsVulnerableToBossShot() const {
    Cells found = getCellsWithBallsOfType();
    std::erase_if(found, [](const BubbleCell* cell) { return !BubbleCell::isVulnerableToBossShot(*cell); });
    return found;
}

// On a boss level, the boss shoots at the field after the player's move. Returns the cells at which he can shoot: their piece is
// a target of the level.
BubbleField::Cells BubbleField::getBossTargetCandidateCells() const {
    // Returns true if the player must collect pieces of this type to win the level.
    const auto isLevelTarget = [this](int type) {
        return std::ranges::any_of(gameData.questRequirements, [type](const RequiredItemVO& target) {
            const auto& piece = target.ballPrimeType;
            const bool isObstacle = !piece; // the player must remove an obstacle, not collect a piece
            if (isObstacle) return false;
            const bool isBug = piece->subtype == BallSubtype::BUG_BALL; // the player must collect bugs, not a type of vegetable
            return !isBug && piece->type == type;
        });
    };

    // Start with all cells that a shot can hit, and remove those whose piece is no target.
    Cells found = getCellsVulnerableToBossShot();
    std::erase_if(found, [&](const BubbleCell* cell) { return !isLevelTarget(cell->ball()->type); });
    return found;
}

// Baskets and pizzas are pieces that collect vegetables. Called whenever pieces are collected or moved. Removes the baskets and
// pizzas that have got all their vegetables.
void BubbleField::collectCompleteStorages() {
    // Make a list of the actions that remove these pieces. Nothing is removed yet.
    BubbleActionsPack pack;
    for (const int type : {BallType::BASKET, BallType::MINI_BASKET, BallType::PIZZA}) {
        for (const BubbleCell* cell : getCellsWithBallsOfType(type)) {
            auto& storage = static_cast<StorageBall&>(*cell->ball());
            if (storage.isComplete()) std::ranges::move(storage.collectStorage(), std::back_inserter(pack));
        }
    }

    // Let BubbleAnimator play the actions.
    if (!pack.empty()) BubbleAnimator::addActionsPack(std::move(pack));
}

// Returns the field as a text. Each line contains the cells of one column, from top to bottom.
std::string BubbleField::toString() const {
    std::string text;
    for (int column = 0; column < FIELD_SIZE; ++column) {
        text += "[";
        for (int row = 0; row < FIELD_SIZE; ++row) text += cellAt(column, row).toString() + "\t";
        text += "]\n";
    }
    return text;
}

// Describes the state of the field for an error report. Each line of the returned text contains a label and a value. Some labels
// are old names of the members.
std::string BubbleField::getDump() const {
    const std::pair<const char*, std::string> lines[] = {
        {"* BubbleField : \n", ""}, // the title
        {"- somethingGoingOn : ", fmt::to_string(somethingGoingOn)},
        {"- _actionStack : ", join(actionStack_, [](const NamedFunctionVO& step) { return step.toString(); })},
        {"- _animData : ",
         join(animData_, [](const BubbleActionsPack& pack) { return join(pack, [](const auto& a) { return a->toString(); }); })},
        {"- _fieldCells : ", join(cells_, [](const auto& cell) { return cell->toString(); })},
        {"- _gameFinished : ", fmt::to_string(isGameFinished())},
        {"- _lastCombination : ", lastCombination_ ? lastCombination_->toString() : "null"},
        {"- _lastRandomType : ", std::to_string(lastRandomType_)},
        {"- _swampExpansionAllowed : ", fmt::to_string(swampExpansionAllowed_)},
        {"- _triggerBalls : ",
         swappedBalls_.empty() ? "null" : join(swappedBalls_, [](const BallPtr& ball) { return textOf(ball); })},
        {"- _remixingBalls : ",
         savedRemixedBalls_.empty() ? "null" : join(savedRemixedBalls_, [](const BallPtr& ball) { return textOf(ball); })},
        {"- _weCanMove : ", fmt::to_string(weCanMove())},
        {"- fieldData0 : ", textOf(gameData.groundMap)},
        {"- fieldData1 : ", textOf(gameData.cellMap)},
        {"- selectedBall : ", textOf(selectedBall)},
        {"- suggest : ", moveHint_ ? "[BubbleSuggest]" : "null"},
    };

    std::string dump;
    for (const auto& [label, value] : lines) dump += (dump.empty() ? "" : "\n") + (label + value);
    return dump;
}

} // namespace hollyfen
