#pragma once

#include "level/animations/powers/TBombAnimation.h"

namespace hollyfen {

// A cherry bomb that has run out grows and fades. No other piece moves.
class CherryBoomAnimation : public TBombAnimation {
public:
    explicit CherryBoomAnimation(BubbleCell& cell) : TBombAnimation(cell, Positions{}) {}

protected:
    void explode() override;
};

} // namespace hollyfen
