#pragma once

#include "level/field/BubbleCombination.h"
#include "level/field/CellGrid.h"

#include <vector>

namespace hollyfen {

class SuperPowerAnimation;

// Finds matches, creates and activates special pieces, and passes all actions to BubbleAnimator.
class BubbleMatch {
public:
    using Balls = std::vector<BallPtr>;

    // Number of the current cascade step. It is 1 when the player can move, and increases each time falling pieces match again.
    // If one swap makes several matches, each match counts as a step. The praise words depend on this number.
    static int& cascadeStep();

    // Returns true if there is a match. If `collectMode` is true, also collects the matching pieces. `triggerBalls` are the two
    // pieces that the player has swapped, or the pieces that a booster removes. If `strongTrigger` is true, `triggerBalls` are
    // collected even if they do not match.
    static bool search(CellGrid& cells, bool collectMode = true, const Balls& triggerBalls = {}, bool strongTrigger = false);
    static bool canSwap(BubblePosition from, BubblePosition to, CellGrid& cells, const Balls& triggerBalls = {});
    // Returns the cells that are affected when a piece of this kind is activated at `position`. The result does not contain
    // `position`. `kind` is the subtype of a special piece, the type of a flask or box, or BubbleCell::MUSHROOM_INFECTION_PHASE.
    static std::vector<BubblePosition> getCellsAffectedBySuperPower(const CellGrid& cells, int kind, BubblePosition position);
    static void startSuperPowerAnimation(BubbleCell& cell, int kind, std::vector<BubblePosition> area);
};

} // namespace hollyfen
