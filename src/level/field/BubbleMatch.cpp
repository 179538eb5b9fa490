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
#include <ranges>

namespace hollyfen {

namespace {

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr int activationDelay = 10;    // milliseconds before a matched special piece is collected
constexpr int delayBetweenPieces = 50; // milliseconds between two collected pieces if the match creates a special piece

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

// A combination is a group of pieces that are collected together. Returns a combination of all pieces that a booster hits. They
// are collected even if they do not match. Also used after a win, when the remaining bombs explode.
BubbleCombination combinationHitByBooster(const Balls& balls) {
    const BaseBall& firstBall = *balls.front();
    BubbleCombination combination;

    // Add all pieces and their cells.
    for (const BallPtr& ball : balls) combination.cellCoordinates.push_back(*ball->pos());
    combination.balls = balls;

    // A combination has only one type and one position, so use those of the first piece.
    combination.ballType = firstBall.type;
    combination.x = firstBall.pos()->x;
    combination.y = firstBall.pos()->y;

    combination.ignoreIntersect = true;   // the combination counts even if it overlaps an earlier one
    combination.isStrongTriggered = true; // the pieces were hit by a booster, not matched
    return combination;
}

// A super watermelon explodes twice. After the first explosion, it is a timer bomb. In the next step of the turn, this function
// finds the timer bombs and starts the animation of their second explosion. The caller then collects the returned bombs.
Combinations searchForTimerBombs(const CellGrid& cells) {
    Combinations found;
    for (int column = 0; column < fieldSize; ++column) {
        for (int row = 0; row < fieldSize; ++row) {
            auto bomb = BubbleCombination::checkTimerBomb(cells, column, row); // empty if the cell contains no timer bomb
            if (!bomb) continue;
            found.push_back(std::move(*bomb));

            // Show the explosion in the bomb's own cell.
            BubbleCell& cell = *cells[std::size_t(row)][std::size_t(column)];
            BubbleMatch::startSuperPowerAnimation(cell, BaseBall::TIMER_BOMB_WATERMELON, {cell.pos()});
        }
    }
    return found;
}

// Returns the matches on the field. A match is a group of equal pieces that form one of 14 patterns, for example a line of three.
// If two matches overlap, only the better one counts.
Combinations searchForMatchCombinations(const CellGrid& cells) {
    Combinations found;

    // Remember which cells already belong to a match.
    std::array<std::array<bool, fieldSize>, fieldSize> matched{};
    const auto isMatched = [&](const BubblePosition& position) { return matched[position.y][position.x]; };

    // The best patterns are at the end of the list, so begin there. For example, a line of five is found before a line of three.
    for (const BubbleCombinationPattern& pattern : std::views::reverse(BubbleCombinationAlt::PATTERNS)) {
        // Try the pattern at each position of the field.
        for (int y = 0; y <= fieldSize - pattern.height; ++y) {
            for (int x = 0; x <= fieldSize - pattern.width; ++x) {
                auto combination = BubbleCombinationAlt::searchForCombination(pattern, cells, x, y);
                if (!combination || std::ranges::any_of(combination->cellCoordinates, isMatched)) continue;
                for (const BubblePosition& position : combination->cellCoordinates) matched[position.y][position.x] = true;
                found.push_back(std::move(*combination));
            }
        }
    }
    return found;
}

bool isFirstMatchAfterSwap(const BubbleField& field) {
    const bool hasPlayerSwapped = field.phase() == BubbleField::Phase::PiecesSwapped;
    const bool haveFallingPiecesMatched = BubbleMatch::cascadeStep() > 1;
    return hasPlayerSwapped && !haveFallingPiecesMatched && !field.somethingGoingOn;
}

// Called for each match before its pieces are collected. Shows the value of the match, and lets it affect the pieces beside it.
void applyMatchEffects(const BubbleCombination& match) {
    BubbleField& field = *BubbleField::getInstance();

    // Some pieces have an extra value: they count as several pieces when they are collected. A piece loses this value if the
    // player does not collect it with the next swap. So the first match after a swap resets the extra value of all pieces that
    // are not part of this match.
    if (isFirstMatchAfterSwap(field)) field.resetExtraValues(match);

    // Remember that this turn has had its first match. isFirstMatchAfterSwap() returns false from now on, until the turn has
    // ended.
    field.somethingGoingOn = true;

    BubbleCombination::showScoreForCombination(match);
    field.affectElementsAdjacentToCombination(match); // for example, baskets collect a matched vegetable
}

// Turns combinations that are collected at the same time into actions for BubbleAnimator. A combination is a match, an
// exploding timer bomb, or a list of pieces that are collected without a match. Also activates the special pieces in these
// combinations. Each cell gets at most one action. A cell with an action is "claimed".
class ActionBuilder {
public:
    ActionBuilder(CellGrid& cells, const Balls& triggerBalls) : cells_(cells), triggerBalls_(triggerBalls) {}

    // Creates the actions for the cells of a combination. If an earlier combination has already claimed one of these cells, drops
    // the combination and returns false.
    bool addCombination(const BubbleCombination& combination) {
        const auto isClaimed = [this](const BubblePosition& position) { return actionAt(position) != nullptr; };
        const bool isDropped = !combination.ignoreIntersect && std::ranges::any_of(combination.cellCoordinates, isClaimed);
        if (!isDropped) createActions(combination);
        findAndActivateBox();
        return !isDropped;
    }

    void activateSpecialPieces() {
        constexpr int firstChainLevel = 1; // pieces that are activated by these pieces have a higher level
        for (const BubblePosition& position : cellsToActivate_) {
            const BubbleActionPtr action = actionAt(position);
            const bool isPlaceholder = action->actionType == BubbleAction::CHECK; // another effect has taken over the cell
            if (!isPlaceholder) actions_.push_back(checkCreateTimerBomb(action, cellAt(cells_, position)));
            actionAt(position) = claimedCellMark(); // queueActions() must not add the action a second time
            const BubbleActionsPack chainActions = activateSpecialItem(cells_, position, plannedActions_, firstChainLevel);
            actions_.insert(actions_.end(), chainActions.begin(), chainActions.end());
        }
    }

    // Passes all actions to BubbleAnimator. The TRANSFORM actions are played first. Returns true if there are also other actions,
    // so that pieces are collected.
    bool queueActions() {
        for (const auto& row : plannedActions_) {
            for (const BubbleActionPtr& action : row) {
                if (!action || action->actionType == BubbleAction::CHECK) continue;
                actions_.push_back(action);
                if (createsButterfly(*action)) actions_.push_back(makeCollectAction(*action->from)); // it flies away immediately
            }
        }
        const auto isTransform = [](const BubbleActionPtr& action) { return action->actionType == BubbleAction::TRANSFORM; };
        BubbleActionsPack transforms;
        for (const BubbleActionPtr& action : std::views::reverse(actions_))
            if (isTransform(action)) transforms.push_back(action);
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
    BubbleActionPtr& actionAt(BubblePosition position) { return plannedActions_[position.y][position.x]; }

    static bool createsButterfly(const BubbleActionVO& action) {
        return action.actionType == BubbleAction::TRANSFORM &&
               static_cast<const BubbleActionTransformVO&>(action).subtype == BaseBall::WORM_TRANFORM_3;
    }

    void createActions(const BubbleCombination& combination) {
        const std::optional<BubblePosition> transformCell = cellForSpecialPiece(combination);
        for (std::size_t i = 0; i < combination.cellCoordinates.size(); ++i) {
            const BubblePosition position = combination.cellCoordinates[i];
            if (actionAt(position)) continue;
            const BubbleActionPtr action = makeActionForCell(combination, i, transformCell);
            actionAt(position) = action;
            const BallPtr& ball = cellAt(cells_, position).ball();
            if (!ball || !ball->canBeActivated()) continue;
            cellsToActivate_.push_back(position);
            action->delay = activationDelay;
        }
    }

    // Returns the cell where the match creates a special piece; nullopt: it creates none. If possible, this is the cell of a
    // piece that the player has moved.
    std::optional<BubblePosition> cellForSpecialPiece(const BubbleCombination& combination) const {
        if (combination.specialPieceSubtype == -1) return std::nullopt;
        for (const BubblePosition& position : combination.cellCoordinates)
            if (std::ranges::find(triggerBalls_, cellAt(cells_, position).ball()) != triggerBalls_.end()) return position;
        return combination.generatePosition;
    }

    // `index`: the cell's index in `combination.cellCoordinates`.
    BubbleActionPtr makeActionForCell(const BubbleCombination& combination, std::size_t index,
                                      const std::optional<BubblePosition>& transformCell) {
        const BubblePosition position = combination.cellCoordinates[index];
        const bool isTransformCell = position == transformCell;
        const BubbleActionPtr action = isTransformCell ? makeTransformAction(combination, position) : makeCollectAction(position);
        // If the match creates a special piece, its other pieces are collected one after the other.
        if (transformCell && !isTransformCell) action->delay = int(index) * delayBetweenPieces;
        action->reason = combination.isStrongTriggered ? BubbleActionReason::AFFECTED_BY_SUPERPOWER : BubbleActionReason::MATCH;
        action->comboType = combination.shape;
        if (const BallPtr& ball = cellAt(cells_, position).ball()) ball->affectedBySuperPower = true;
        return action;
    }

    // Turns the piece at `position` into the special piece that the match creates. The other pieces of the match fly into it.
    BubbleActionPtr makeTransformAction(const BubbleCombination& combination, BubblePosition position) const {
        auto action = std::make_shared<BubbleActionTransformVO>();
        action->from = position;
        action->subtype = combination.specialPieceSubtype;
        action->breakCell = true;
        for (const BubblePosition& other : combination.cellCoordinates)
            if (other != position) action->transformParts.push_back(cellAt(cells_, other).ball());
        return action;
    }

    // Opens the boxes that have got enough cracks from the matches beside them.
    void findAndActivateBox() {
        for (std::size_t column = 0; column < fieldSize; ++column) {
            for (std::size_t row = 0; row < fieldSize; ++row) {
                const BubbleCell& cell = *cells_[row][column];
                const auto box = std::dynamic_pointer_cast<BoxBall>(cell.ball());
                if (!box || !box->needActivate()) continue;
                // This line can add the same cell twice. The second entry has no effect, because a box opens only once.
                cellsToActivate_.push_back(cell.pos());
                plannedActions_[row][column] = makeCollectAction(cell.pos());
                plannedActions_[row][column]->reason = BubbleActionReason::AFFECTED_BY_SUPERPOWER;
            }
        }
    }

    CellGrid& cells_;
    const Balls& triggerBalls_;
    ActionMatrix plannedActions_{};
    std::vector<BubblePosition> cellsToActivate_;
    BubbleActionsPack actions_;
};

// Returns the timer bombs. If there are none, returns the matches and lets them affect the pieces beside them.
Combinations findNextCombinations(const CellGrid& cells) {
    Combinations timerBombs = searchForTimerBombs(cells);
    if (!timerBombs.empty()) return timerBombs;
    Combinations matches = searchForMatchCombinations(cells);
    for (const BubbleCombination& match : matches) applyMatchEffects(match);
    return matches;
}

// One move of the player can lead to a cascade: many matches, one after the other. Praises the player for a match. The
// praise depends on the step of the cascade, which rises during the cascade.
void praiseMatch() {
    const int step = BubbleMatch::cascadeStep();
    PraiseManager::getInstance().praiseUpline(step); // shows a word of praise at some steps
    FloatingWordsLayer::playComboSounds(step);
}

// Called when matches were collected. One move of the player can lead to a cascade: many matches, one after the other. Counts the
// steps of the cascade, because the game praises the player at some steps.
void raiseCascadeStep(int matchCount, bool isPlayersMove) {
    // The step rises by 1. If the player's own move has made several matches, it rises by 1 for each of them.
    BubbleMatch::addCascadeSteps(isPlayersMove ? std::max(1, matchCount) : 1);
}

// Timer bombs, and pieces that a booster hits, also affect the pieces beside them. But this function only handles the last
// combination of the list. For example, if several timer bombs explode at the same time, only the last one has this effect.
void affectPiecesBesideBombOrBooster(const Combinations& combinations) {
    if (combinations.empty()) return;
    const bool isMatch = combinations.back().pattern != nullptr; // matches have already affected the pieces beside them
    if (!isMatch) BubbleField::getInstance()->affectElementsAdjacentToCombination(combinations.back());
}

// Collects the pieces of these combinations, and praises the player. A combination is a match, an exploding timer bomb, or the
// pieces that a booster has hit. `triggerBalls`: the pieces that the player has swapped or hit with a booster; empty if falling
// pieces have matched.
void collectCombinations(CellGrid& cells, const Combinations& combinations, const Balls& triggerBalls) {
    // Decide what happens to each piece. The builder makes a list of these actions.
    ActionBuilder builder(cells, triggerBalls);
    int collectedCount = 0;
    for (const BubbleCombination& combination : combinations) {
        BubbleLog::write("match {}", combination.toString());
        const bool wasAdded = builder.addCombination(combination); // false if it overlaps an earlier combination
        if (wasAdded) ++collectedCount;
    }
    builder.activateSpecialPieces(); // for example, a matched L bomb also hits its row and column

    // Let BubbleAnimator play all these actions.
    const bool collectsPieces = builder.queueActions();

    // Praise the player, and count the steps of the cascade. A cascade is a series of matches that follow from one move.
    if (collectsPieces) praiseMatch();
    const bool isPlayersMove = !triggerBalls.empty();
    raiseCascadeStep(collectedCount, isPlayersMove); // each match of the player's own move counts as a step

    // If a timer bomb has exploded or a booster has hit pieces, let the pieces beside them react.
    affectPiecesBesideBombOrBooster(combinations);
}

} // namespace

// Collects all matches on the field. Returns false if there is nothing to collect.
// - collectMode: false to collect nothing, and only find out whether there is a match
// - triggerBalls: the two pieces that the player has swapped, or the pieces that a booster has hit; empty if pieces have fallen.
//   If a match creates a bomb, the bomb appears at one of these pieces, if possible.
// - strongTrigger: true if a booster has hit `triggerBalls`, so that they are collected even if they do not match
bool BubbleMatch::search(CellGrid& cells, bool collectMode, const Balls& triggerBalls, bool strongTrigger) {
    Log::i(
        fmt::format("Search : {}, triggerBalls : {}, triggerCombination : {}", collectMode, textOf(triggerBalls), strongTrigger));
    if (!collectMode) return BubbleSuggest::hasCombinations(cells);

    Combinations combinations;
    if (strongTrigger) combinations.push_back(combinationHitByBooster(triggerBalls));

    // Also collect the matches. But if there are timer bombs, let them explode first. The matches are then collected in a later
    // step of the turn.
    std::ranges::copy(findNextCombinations(cells), std::back_inserter(combinations));
    collectCombinations(cells, combinations, triggerBalls);
    return !combinations.empty();
}

// Called when the player tries to swap two pieces. Returns true if the pieces are neighbours and the swap makes a match.
// `swappedBalls` is only written to the log.
bool BubbleMatch::canSwap(BubblePosition from, BubblePosition to, CellGrid& cells, const Balls& swappedBalls) {
    // The cells must lie directly beside each other, not diagonally.
    const int columns = std::abs(from.x - to.x), rows = std::abs(from.y - to.y);
    const bool areNeighbours = columns + rows == 1;
    if (!areNeighbours) return false;

    // Swap the two cells in the grid, search for a match, and undo the swap. The player sees nothing of this.
    std::swap(cells[from.y][from.x], cells[to.y][to.x]);
    constexpr bool collectMode = false; // only search for a match, and do not collect it
    const bool makesMatch = search(cells, collectMode, swappedBalls);
    std::swap(cells[from.y][from.x], cells[to.y][to.x]);
    return makesMatch;
}

int BubbleMatch::cascadeStep() { return levelPart<Cascade>().step; }
void BubbleMatch::restartCascade() { levelPart<Cascade>().step = 1; }
void BubbleMatch::addCascadeSteps(int steps) { levelPart<Cascade>().step += steps; }

} // namespace hollyfen
