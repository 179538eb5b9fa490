#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// Matches turn a worm into a chrysalis, and a chrysalis into a butterfly.
class ButterflyBall : public BaseBall {
public:
    void doTransform(int type, int subtype, bool report = true) override;
    void collect(int delay = 0) override;

private:
    void flapWings();
};

} // namespace hollyfen
