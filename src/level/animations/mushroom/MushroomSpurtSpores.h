#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// A jet of spores that grows to the right. For another direction, rotate the jet. At its full length, it sends COMPLETE and soon
// disposes itself.
class MushroomSpurtSpores : public rt::Sprite {
public:
    static constexpr const char* COMPLETE = "complete";
    static constexpr double TEX_SCALE_SPURT = 1, START_LENGTH = 0.5, START_THICKNESS = 0.5, ANIMATION_TIME = 0.5;

    MushroomSpurtSpores(int spurtID, double distance) : spurtID(spurtID), distanceToTarget_(distance) {}
    const int spurtID; // selects one of three pictures of a jet of spores: 1 to 3
    void start();

private:
    double distanceToTarget_;
};

} // namespace hollyfen
