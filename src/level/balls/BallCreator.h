#pragma once

#include "level/field/BubbleActionVO.h"

namespace hollyfen {

class BallCreator {
public:
    // Creates a piece from its code, see PieceCode. The piece has no position yet.
    static BallPtr createBall(int prime);
};

} // namespace hollyfen
