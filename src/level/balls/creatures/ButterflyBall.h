#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// Worm, chrysalis and butterfly: one piece that grows with each match. The butterfly flies off as soon as it is made.
class ButterflyBall : public BaseBall {
public:
    void doTransform(int type, int subtype, bool report = true) override;
    void collect(int delay = 0) override;

private:
    void flapWings();
};

} // namespace hollyfen
