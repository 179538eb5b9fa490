#pragma once

#include "level/field/BubbleActionVO.h"
#include "level/field/BubbleCombinationPattern.h"
#include "level/field/CellGrid.h"

#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

// One match on the field, or the pieces that a booster or a timer bomb takes.
struct BubbleCombination {
    static constexpr int TIMER_BOMB_PRIORITY = 1000;

    int ballType = BallType::UNDEFINED;
    std::vector<BubblePosition> cellCoordinates; // in the pattern's order
    std::vector<BallPtr> balls;                  // what stood there when it was found: the cells are soon empty
    int type = -1;                               // its shape; none for boosters and timer bombs
    const BubbleCombinationPattern* pattern = nullptr;
    int generate = -1; // subtype of the special piece that it makes
    std::optional<BubblePosition> generatePosition;
    bool ignoreIntersect = false; // cells of earlier combinations are skipped; otherwise one of them drops the whole
    int priority = -1;
    bool isStrongTriggered = false; // the pieces of a booster
    int x = 0, y = 0;               // origin

    std::string toString() const;
    static std::optional<BubbleCombination> checkTimerBomb(const CellGrid& cells, int x, int y); // one that goes off now
    static void showScoreForCombination(const BubbleCombination& combination);
};

} // namespace hollyfen
