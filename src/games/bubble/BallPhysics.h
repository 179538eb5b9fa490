#pragma once

#include "games/bubble/CellGrid.h"
#include "games/bubble/vo/BubbleActionVO.h"

#include <deque>

namespace hollyfen {

// Gravity, worked out in advance on a copy of the field: one pack of actions for each frame of the fall.
class BallPhysics {
public:
    static std::deque<BubbleActionsPack> fallDown(const CellGrid& cells); // no pack is empty
};

} // namespace hollyfen
