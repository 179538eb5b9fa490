#pragma once

#include "level/animations/powers/TBombAnimation.h"

namespace hollyfen {

// The explosion of a cherry bomb whose countdown has ended: the bomb grows and fades. Other pieces do not move.
class CherryBoomAnimation : public TBombAnimation {
public:
    explicit CherryBoomAnimation(BubbleCell& cell) : TBombAnimation(cell, Positions{}) {}

protected:
    void explode() override;
};

} // namespace hollyfen
