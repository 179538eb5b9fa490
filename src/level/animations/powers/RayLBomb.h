#pragma once

#include "level/animations/powers/Vine.h"

namespace hollyfen {

// A ray of light in the colour of the bomb's vegetable, with a bright front that runs ahead. It disposes itself.
class RayLBomb : public Vine {
public:
    static constexpr double GROW_TIME = 0.28; // seconds, for a ray of any length
    RayLBomb(int cells, int vegetable) : Vine(cells), vegetable_(vegetable) {}
    static rt::FilterPtr getMatrixFilter(int vegetable);
    void spread() override;

private:
    int vegetable_;
};

} // namespace hollyfen
