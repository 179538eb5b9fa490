#pragma once

#include "level/animations/powers/TBombAnimation.h"

namespace hollyfen {

// A cherry bomb that has run out swells and fades. It moves no other piece.
class CherryBoomAnimation : public TBombAnimation {
public:
    explicit CherryBoomAnimation(BubbleCell& cell) : TBombAnimation(cell, Positions{}) {}

protected:
    void explode() override;
};

} // namespace hollyfen
