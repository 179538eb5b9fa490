#pragma once

#include "level/field/BubbleActionVO.h"

namespace hollyfen {

class BallCreator {
public:
    // Creates a piece without a position from its code, see PieceCode.
    static BallPtr createBall(int prime);
};

} // namespace hollyfen
