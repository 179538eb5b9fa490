#pragma once

#include "games/bubble/CellGrid.h"
#include "games/bubble/vo/BubbleActionVO.h"

#include <vector>

namespace hollyfen {

// Gravity, worked out in advance on a copy of the field: one pack of actions for each frame of the fall.
class BallPhysics {
public:
    static inline std::vector<BubbleActionsPack> animData; // of the last run; no pack is empty
    static void fallDown(const CellGrid& cells);
};

} // namespace hollyfen
