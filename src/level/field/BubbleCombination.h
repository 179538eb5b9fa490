#pragma once

#include "level/field/BubbleActionVO.h"
#include "level/field/BubbleCombinationPattern.h"
#include "level/field/CellGrid.h"

#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

// One match on the field, the pieces that a booster removes, or a timer bomb that explodes.
struct BubbleCombination {
    static constexpr int TIMER_BOMB_PRIORITY = 1000;

    int ballType = BallType::UNDEFINED;
    std::vector<BubblePosition> cellCoordinates; // in the order of the pattern's cells
    std::vector<BallPtr> balls;                  // the pieces in these cells when the match was found; the cells are soon empty
    int type = -1;                               // a BubbleCombinationPattern shape; -1 for boosters and timer bombs
    const BubbleCombinationPattern* pattern = nullptr;
    int generate = -1; // subtype of the special piece that the match creates; -1: none
    std::optional<BubblePosition> generatePosition;
    // If an earlier combination has claimed one of the cells: true skips this cell, false drops the whole combination.
    bool ignoreIntersect = false;
    int priority = -1;
    bool isStrongTriggered = false; // true for the pieces of BubbleField::useBoosterOnBalls()
    int x = 0, y = 0;               // the pattern's top left corner, or the cell of the first piece

    std::string toString() const;
    // Returns a combination that consists of the timer bomb in this cell, or nullopt if there is none.
    static std::optional<BubbleCombination> checkTimerBomb(const CellGrid& cells, int x, int y);
    static void showScoreForCombination(const BubbleCombination& combination);
};

} // namespace hollyfen
