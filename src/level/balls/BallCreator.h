#pragma once

#include "level/field/BubbleActionVO.h"

namespace hollyfen {

class BallCreator {
public:
    static BallPtr createBall(int prime); // without picture and place; the field gives it both
};

} // namespace hollyfen
