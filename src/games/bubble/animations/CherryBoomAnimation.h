#pragma once

#include "games/bubble/animations/TBombAnimation.h"

namespace hollyfen {

// A cherry bomb that has run out. It moves no other piece.
class CherryBoomAnimation : public TBombAnimation {
public:
    explicit CherryBoomAnimation(BubbleCell& cell) : TBombAnimation(cell, Positions{}) {}
};

} // namespace hollyfen
