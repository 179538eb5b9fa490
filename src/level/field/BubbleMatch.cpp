#include "level/field/BubbleMatch.h"

#include "base/log/Log.h"
#include "level/BubbleLog.h"
#include "level/LevelState.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/field/BubbleActivation.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleCombinationAlt.h"
#include "level/field/BubbleField.h"
#include "level/hud/FloatingWordsLayer.h"
#include "level/mechanics/PraiseManager.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr int activationDelay = 10;   // milliseconds before a matched special piece is collected
constexpr int specialMatchDelay = 50; // milliseconds between two collected pieces if the match creates a special piece

struct Cascade : LevelPart {
    int step = 1;
};

using Combinations = std::vector<BubbleCombination>;
using Balls = BubbleMatch::Balls;

BubbleCell& cellAt(const CellGrid& cells, BubblePosition position) { return *cells[position.y][position.x]; }

BubbleActionPtr makeCollectAction(BubblePosition from) {
    auto action = std::make_shared<BubbleActionCollectVO>();
    action->from = from;
    return action;
}

std::string textOf(const Balls& balls) {
    std::string text;
    for (const BallPtr& ball : balls) text += (text.empty() ? "" : ",") + ball->toString();
    return balls.empty() ? "null" : text;
}

// `triggerBalls` contains either the two pieces of a swap, or pieces that are collected without a match, for example by a
// booster. For a swap or an empty list, returns nullopt. Otherwise, returns the pieces as one combination.
std::optional<BubbleCombination> triggeredCombination(const Balls& triggerBalls, bool strong) {
    const bool isSwap = !strong && triggerBalls.size() > 1;
    if (triggerBalls.empty() || isSwap) return std::nullopt;
    BubbleCombination combination;
    for (const BallPtr& ball : triggerBalls) combination.cellCoordinates.push_back(*ball->pos());
    combination.balls = triggerBalls;
    combination.ballType = triggerBalls.front()->type;
    combination.x = int(triggerBalls.front()->pos()->x), combination.y = int(triggerBalls.front()->pos()->y);
    combination.ignoreIntersect = combination.isStrongTriggered = strong;
    return combination;
}

// Finds the timer bombs that the previous step has created, and plays their explosions. If any are found,
// BubbleMatch::search() does not look for matches in this step.
Combinations searchForTimerBombs(const CellGrid& cells) {
    Combinations found;
    for (int column = 0; column < fieldSize; ++column) {
        for (int row = 0; row < fieldSize; ++row) {
            auto bomb = BubbleCombination::checkTimerBomb(cells, column, row);
            if (!bomb) continue;
            found.push_back(std::move(*bomb));
            BubbleCell& cell = *cells[std::size_t(row)][std::size_t(column)];
            BubbleMatch::startSuperPowerAnimation(cell, BaseBall::TIMER_BOMB_WATERMELON, {cell.pos()});
        }
    }
    return found;
}

// Calls `visit` for each cell where the pattern can start without leaving the field. Stops when `visit` returns true.
template <class Visit>
bool visitPlacesUntilTrue(const BubbleCombinationPattern& pattern, Visit visit) {
    for (int y = 0; y <= fieldSize - pattern.height; ++y)
        for (int x = 0; x <= fieldSize - pattern.width; ++x)
            if (visit(x, y)) return true;
    return false;
}

bool hasAnyMatch(const CellGrid& cells) {
    return std::ranges::any_of(BubbleCombinationAlt::PATTERNS, [&](const BubbleCombinationPattern& pattern) {
        return visitPlacesUntilTrue(pattern, [&](int x, int y) { return BubbleCombinationAlt::matches(pattern, cells, x, y); });
    });
}

// Returns the matches on the field. If two matches overlap, returns only the match with the higher priority, see
// BubbleCombinationAlt.
Combinations searchForMatchCombinations(const CellGrid& cells) {
    Combinations found;
    std::array<std::array<bool, fieldSize>, fieldSize> matched{};
    for (auto pattern = BubbleCombinationAlt::PATTERNS.rbegin(); pattern != BubbleCombinationAlt::PATTERNS.rend(); ++pattern) {
        visitPlacesUntilTrue(*pattern, [&](int x, int y) {
            auto combination = BubbleCombinationAlt::searchForCombination(*pattern, cells, x, y);
            if (!combination) return false;
            const auto isMatched = [&](const BubblePosition& position) { return matched[position.y][position.x]; };
            if (std::ranges::any_of(combination->cellCoordinates, isMatched)) return false;
            for (const BubblePosition& position : combination->cellCoordinates) matched[position.y][position.x] = true;
            found.push_back(std::move(*combination));
            return false;
        });
    }
    return found;
}

void applyMatch(const BubbleCombination& combination) {
    BubbleField& field = *BubbleField::getInstance();
    const bool startsMove = field.phase() == BubbleField::Phase::Move && BubbleMatch::cascadeStep() == 1;
    if (startsMove && !field.somethingGoingOn) field.resetExtraValues(combination);
    field.somethingGoingOn = true;
    BubbleCombination::showScoreForCombination(combination);
    field.affectElementsAdjacentToCombination(combination);
}

// Turns the combinations of one call of BubbleMatch::search() into actions for BubbleAnimator. A combination is a match, an
// exploding timer bomb, or a list of pieces that are collected without a match. Also activates the special pieces in these
// combinations.
class ActionBuilder {
public:
    ActionBuilder(CellGrid& cells, const Balls& triggerBalls) : cells_(cells), triggerBalls_(triggerBalls) {}

    // Returns false if the combination was dropped because an earlier combination has claimed one of its cells.
    bool claimCells(const BubbleCombination& combination) {
        const auto isClaimed = [this](const BubblePosition& position) { return bool(cellActions_[position.y][position.x]); };
        const bool taken = combination.ignoreIntersect || std::ranges::none_of(combination.cellCoordinates, isClaimed);
        if (taken) {
            const std::optional<BubblePosition> transformCell = transformCellOf(combination);
            for (std::size_t i = 0; i < combination.cellCoordinates.size(); ++i) {
                const BubblePosition position = combination.cellCoordinates[i];
                if (isClaimed(position)) continue;
                const BubbleActionPtr action = makeActionForCell(combination, i, transformCell);
                cellActions_[position.y][position.x] = action;
                const BallPtr& ball = cellAt(cells_, position).ball();
                if (!ball || !ball->canBeActivated()) continue;
                cellsToActivate_.push_back(position);
                action->delay = activationDelay;
            }
        }
        findAndActivateBox();
        return taken;
    }

    void activateSpecialPieces() {
        for (const BubblePosition& position : cellsToActivate_) {
            BubbleCell& cell = cellAt(cells_, position);
            const BubbleActionPtr action = checkCreateTimerBomb(cellActions_[position.y][position.x], cell);
            if (action->actionType != BubbleAction::CHECK) actions_.push_back(action);
            cellActions_[position.y][position.x] = claimedCellMark();
            BubbleActionsPack more = activateSpecialItem(cells_, position, cellActions_, 1);
            actions_.insert(actions_.end(), more.begin(), more.end());
        }
    }

    // Passes all actions to BubbleAnimator, the TRANSFORM actions first. Returns true if at least one action is not a TRANSFORM
    // action.
    bool queueActions() {
        for (const auto& row : cellActions_) {
            for (const BubbleActionPtr& action : row) {
                if (!action || action->actionType == BubbleAction::CHECK) continue;
                actions_.push_back(action);
                if (action->actionType == BubbleAction::TRANSFORM &&
                    static_cast<const BubbleActionTransformVO&>(*action).subtype == BaseBall::WORM_TRANFORM_3)
                    actions_.push_back(makeCollectAction(*action->from)); // a new butterfly is collected immediately
            }
        }
        const auto isTransform = [](const BubbleActionPtr& action) { return action->actionType == BubbleAction::TRANSFORM; };
        BubbleActionsPack transforms;
        std::copy_if(actions_.rbegin(), actions_.rend(), std::back_inserter(transforms), isTransform);
        std::erase_if(actions_, isTransform);
        if (!transforms.empty()) {
            Log::i("addActionsPack transfromActionsPack");
            BubbleAnimator::addActionsPack(std::move(transforms));
        }
        if (actions_.empty()) return false;
        BubbleAnimator::addActionsPack(std::move(actions_));
        return true;
    }

private:
    // Returns the cell where the match creates a special piece; nullopt: it creates none. If possible, this is the cell of a
    // piece that the player has moved.
    std::optional<BubblePosition> transformCellOf(const BubbleCombination& combination) const {
        if (combination.generatedSubtype == -1) return std::nullopt;
        for (const BubblePosition& position : combination.cellCoordinates)
            if (std::ranges::find(triggerBalls_, cellAt(cells_, position).ball()) != triggerBalls_.end()) return position;
        return combination.generatePosition;
    }

    BubbleActionPtr makeActionForCell(const BubbleCombination& combination, std::size_t index,
                                      const std::optional<BubblePosition>& transformCell) {
        const BubblePosition position = combination.cellCoordinates[index];
        BubbleActionPtr action;
        if (position == transformCell) {
            auto transform = std::make_shared<BubbleActionTransformVO>();
            transform->from = position;
            transform->subtype = combination.generatedSubtype;
            transform->breakCell = true;
            for (const BubblePosition& other : combination.cellCoordinates)
                if (other != position) transform->transformParts.push_back(cellAt(cells_, other).ball());
            action = std::move(transform);
        } else {
            action = makeCollectAction(position);
            if (transformCell) action->delay = int(index) * specialMatchDelay;
        }
        action->reason = combination.isStrongTriggered ? BubbleActionReason::AFFECTED_BY_SUPERPOWER : BubbleActionReason::MATCH;
        action->comboType = combination.shape;
        if (const BallPtr& ball = cellAt(cells_, position).ball()) ball->affectedBySuperPower = true;
        return action;
    }

    void findAndActivateBox() {
        for (std::size_t column = 0; column < fieldSize; ++column) {
            for (std::size_t row = 0; row < fieldSize; ++row) {
                const BubbleCell& cell = *cells_[row][column];
                const auto box = std::dynamic_pointer_cast<BoxBall>(cell.ball());
                if (!box || !box->needActivate()) continue;
                // This line can add the same cell twice. The second entry has no effect, because a box opens only once.
                cellsToActivate_.push_back(cell.pos());
                cellActions_[row][column] = makeCollectAction(cell.pos());
                cellActions_[row][column]->reason = BubbleActionReason::AFFECTED_BY_SUPERPOWER;
            }
        }
    }

    CellGrid& cells_;
    const Balls& triggerBalls_;
    ActionMatrix cellActions_{};
    std::vector<BubblePosition> cellsToActivate_;
    BubbleActionsPack actions_;
};

} // namespace

int& BubbleMatch::cascadeStep() { return levelPart<Cascade>().step; }

bool BubbleMatch::search(CellGrid& cells, bool collectMode, const Balls& triggerBalls, bool strongTrigger) {
    Log::i(
        fmt::format("Search : {}, triggerBalls : {}, triggerCombination : {}", collectMode, textOf(triggerBalls), strongTrigger));
    std::optional<BubbleCombination> triggered = triggeredCombination(triggerBalls, strongTrigger);
    if (!collectMode) return triggered || hasAnyMatch(cells);

    Combinations combinations;
    if (triggered) combinations.push_back(std::move(*triggered));
    Combinations found = searchForTimerBombs(cells);
    if (found.empty()) {
        found = searchForMatchCombinations(cells);
        std::ranges::for_each(found, applyMatch);
    }
    std::ranges::move(found, std::back_inserter(combinations));

    ActionBuilder step(cells, triggerBalls);
    int steps = 1;
    for (std::size_t i = 0; i < combinations.size(); ++i) {
        BubbleLog::write("match {}", combinations[i].toString());
        // If one swap makes several matches, each match counts as one cascade step.
        if (i > 0 && !triggerBalls.empty()) ++steps;
        if (!step.claimCells(combinations[i])) --steps;
    }
    step.activateSpecialPieces();
    if (step.queueActions()) {
        PraiseManager::getInstance().praiseUpline(cascadeStep());
        FloatingWordsLayer::playComboSounds(cascadeStep());
    }
    cascadeStep() += steps;
    if (!combinations.empty()) BubbleField::getInstance()->affectElementsAdjacentToCombination(combinations.back());
    return !combinations.empty();
}

bool BubbleMatch::canSwap(BubblePosition from, BubblePosition to, CellGrid& cells, const Balls& triggerBalls) {
    const int columns = std::abs(from.x - to.x), rows = std::abs(from.y - to.y);
    if (columns + rows != 1) return false;
    std::swap(cells[from.y][from.x], cells[to.y][to.x]);
    const bool result = search(cells, false, triggerBalls);
    std::swap(cells[from.y][from.x], cells[to.y][to.x]);
    return result;
}

} // namespace hollyfen
