#pragma once

#include "level/field/BubbleActionVO.h"

namespace hollyfen {

class BallCreator {
public:
    // Creates a piece from its code, see PieceInfo. The piece has no position yet. It draws its image when it is added to the
    // stage.
    static BallPtr createBall(int pieceCode);
};

} // namespace hollyfen
