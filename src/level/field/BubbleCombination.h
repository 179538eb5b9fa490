#pragma once

#include "level/field/BubbleActionVO.h"
#include "level/field/BubbleCombinationPattern.h"
#include "level/field/CellGrid.h"

#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

// A group of pieces that are collected together: a match, the pieces that a booster removes, or an exploding timer bomb.
struct BubbleCombination {
    static constexpr int TIMER_BOMB_PRIORITY = 1000;

    int ballType = BallType::UNDEFINED;
    std::vector<BubblePosition> cellCoordinates; // for a match, in the same order as the cells of its pattern
    std::vector<BallPtr> balls;                  // the pieces that were in these cells when the combination was found
    int type = -1;                               // shape of the match, see BubbleCombinationPattern; -1: not a match
    const BubbleCombinationPattern* pattern = nullptr;
    int generate = -1; // subtype of the special piece that the match creates; -1: none
    std::optional<BubblePosition> generatePosition;
    // If an earlier combination has claimed a cell: true skips this cell, false drops the whole combination.
    bool ignoreIntersect = false;
    int priority = -1;
    bool isStrongTriggered = false; // true if the pieces are collected by BubbleField::useBoosterOnBalls(), not by a match
    int x = 0, y = 0;               // top left corner of a match's pattern, or cell of the first piece

    std::string toString() const;
    // Returns the timer bomb in this cell as a combination; nullopt: there is none.
    static std::optional<BubbleCombination> checkTimerBomb(const CellGrid& cells, int x, int y);
    static void showScoreForCombination(const BubbleCombination& combination);
};

} // namespace hollyfen
