#pragma once

#include "level/animations/powers/Vine.h"

namespace hollyfen {

// One ray of an exploding L bomb. An L bomb is a vegetable that hits all cells in its row and column. The ray has the colour of
// this vegetable and a bright front. At the end, the ray disposes itself.
class RayLBomb : public Vine {
public:
    static constexpr double GROW_TIME = 0.28; // seconds that every ray needs to grow, whatever its length
    RayLBomb(int cells, int vegetable) : Vine(cells), vegetableType_(vegetable) {}
    static rt::FilterPtr getMatrixFilter(int vegetable);
    void spread() override;

private:
    int vegetableType_;
};

} // namespace hollyfen
