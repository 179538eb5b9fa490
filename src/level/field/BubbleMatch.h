#pragma once

#include "level/field/BubbleCombination.h"
#include "level/field/CellGrid.h"

#include <vector>

namespace hollyfen {

class SuperPowerAnimation;

// Finds matches, decides which special pieces they create, fires special pieces, and passes all actions to BubbleAnimator.
class BubbleMatch {
public:
    using Balls = std::vector<BallPtr>;

    // Counts the cascade steps of a turn, mainly for praise. If a swap makes several matches at once, each counts as a step.
    // The count is 1 when the player can move.
    static int& cascadeStep();

    // Returns true if there is a match. If `collectMode` is false, it only checks and changes nothing. If `strongTrigger` is
    // true, the trigger pieces are collected even if they do not match.
    static bool search(CellGrid& cells, bool collectMode = true, const Balls& triggerBalls = {}, bool strongTrigger = false);
    static bool canSwap(BubblePosition from, BubblePosition to, CellGrid& cells, const Balls& triggerBalls = {});
    // Returns the cells that a power affects when it fires at `position`, without `position` itself. `kind` is the subtype of a
    // special piece, the type of a flask or box, or BubbleCell::MUSHROOM_INFECTION_PHASE.
    static std::vector<BubblePosition> getCellsAffectedBySuperPower(const CellGrid& cells, int kind, BubblePosition position);
    static void startSuperPowerAnimation(BubbleCell& cell, int kind, std::vector<BubblePosition> area);
};

} // namespace hollyfen
