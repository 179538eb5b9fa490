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

    // Number of the current cascade step: 1 when the player can move, and higher each time falling pieces match again. The praise
    // words depend on this number.
    static int cascadeStep();
    static void restartCascade();
    static void addCascadeSteps(int steps);

    // Returns true if there is a match.
    // `collectMode`: true if the matching pieces are also collected.
    // `triggerBalls`: the two pieces of a swap, or the pieces that a booster removes.
    // `strongTrigger`: true if `triggerBalls` are collected even if they do not match. The list must then not be empty.
    static bool search(CellGrid& cells, bool collectMode = true, const Balls& triggerBalls = {}, bool strongTrigger = false);
    // Collects all matches. Returns false if there are none. `swappedBalls`: the two pieces that the player has just swapped;
    // empty if pieces have fallen since the swap.
    static bool collectMatches(CellGrid& cells, const Balls& swappedBalls) {
        constexpr bool collectMode = true;
        return search(cells, collectMode, swappedBalls);
    }
    // Collects these pieces even if they do not match, and all matches. `balls` must not be empty.
    static void collectBalls(CellGrid& cells, const Balls& balls) {
        constexpr bool collectMode = true, strongTrigger = true;
        search(cells, collectMode, balls, strongTrigger);
    }
    static bool canSwap(BubblePosition from, BubblePosition to, CellGrid& cells, const Balls& swappedBalls = {});
    // Returns the cells that are affected when a piece of this kind is activated, without `position` itself.
    // `kind`: for a special piece, its subtype; for a flask or box, its type; for a fully grown mushroom,
    // BubbleCell::MUSHROOM_INFECTION_PHASE.
    static std::vector<BubblePosition> getCellsAffectedBySuperPower(const CellGrid& cells, int kind, BubblePosition position);
    static void startSuperPowerAnimation(BubbleCell& cell, int kind, std::vector<BubblePosition> area);
};

} // namespace hollyfen
