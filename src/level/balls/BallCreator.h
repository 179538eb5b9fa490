#pragma once

#include "level/field/BubbleActionVO.h"

namespace hollyfen {

class BallCreator {
public:
    // Returns a new piece that has no image and no position yet. The field adds both.
    static BallPtr createBall(int prime);
};

} // namespace hollyfen
