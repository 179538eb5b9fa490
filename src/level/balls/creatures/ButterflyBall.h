#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// A piece that is first a worm, then a chrysalis, then a butterfly. Each match turns it into the next stage. The butterfly flies
// away as soon as it appears.
class ButterflyBall : public BaseBall {
public:
    void doTransform(int type, int subtype, bool report = true) override;
    void collect(int delay = 0) override;

private:
    void flapWings();
};

} // namespace hollyfen
