#pragma once

#include "level/field/BubbleActionVO.h"

namespace hollyfen {

class BallCreator {
public:
    // Returns a new piece without image and position. The piece gets both when the field displays it.
    static BallPtr createBall(int prime);
};

} // namespace hollyfen
