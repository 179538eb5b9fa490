#pragma once

#include "level/field/BubbleActionVO.h"
#include "level/field/CellGrid.h"

#include <deque>

namespace hollyfen {

// Simulates falling pieces on a copy of the field. Returns one pack of actions for each step of the fall.
class BallPhysics {
public:
    static std::deque<BubbleActionsPack> fallDown(const CellGrid& cells); // none of the returned packs is empty
};

} // namespace hollyfen
