#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// A worm, which a match turns into a chrysalis. The next match turns the chrysalis into a butterfly, which flies away
// immediately.
class ButterflyBall : public BaseBall {
public:
    void doTransform(int subtype) override;
    void collect() override;

private:
    void flapWings();
};

} // namespace hollyfen
