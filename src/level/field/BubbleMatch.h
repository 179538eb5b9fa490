#pragma once

#include "level/field/BubbleCombination.h"
#include "level/field/CellGrid.h"

#include <vector>

namespace hollyfen {

class SuperPowerAnimation;

// Finds what matches, decides which special pieces come of it, lets special pieces fire, and hands all of it to the animator.
class BubbleMatch {
public:
    using Balls = std::vector<BallPtr>;

    static int& cascadeStep(); // counts the steps of a turn for praise and sounds; 1 whenever the player may act

    // True when there is something. Without `collectMode` nothing changes. `strongTrigger`: the trigger pieces go whatever they
    // form.
    static bool search(CellGrid& cells, bool collectMode = true, const Balls& triggerBalls = {}, bool strongTrigger = false);
    static bool canSwap(BubblePosition from, BubblePosition to, CellGrid& cells, const Balls& triggerBalls = {});
    // The cells that a power reaches from a place, which is never among them. `kind`: a subtype, an ingredient's type, or
    // BubbleCell::MUSHROOM_INFECTION_PHASE.
    static std::vector<BubblePosition> getCellsAffectedBySuperPower(const CellGrid& cells, int kind, BubblePosition position);
    static void startSuperPowerAnimation(BubbleCell& cell, int kind, std::vector<BubblePosition> area);
};

} // namespace hollyfen
