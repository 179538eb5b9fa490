#pragma once

#include "level/field/BubbleActionVO.h"
#include "level/field/CellGrid.h"

#include <deque>

namespace hollyfen {

// Gravity, worked out in advance on a copy of the field: one pack of actions for each frame of the fall.
class BallPhysics {
public:
    static std::deque<BubbleActionsPack> fallDown(const CellGrid& cells); // no pack is empty
};

} // namespace hollyfen
