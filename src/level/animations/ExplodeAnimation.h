#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

#include <string_view>

namespace hollyfen {

// Base class for explosions that throw the surrounding pieces away from the centre.
class ExplodeAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;

protected:
    void defineVulnerableItems() override; // reserves plain vegetables and bugs, so that no other animation moves them
    // `coefficient`: with "default", the pieces land two cells away from `centre`. With any other text, they fly farther.
    void blastNeighboursFromEpicentre(rt::Point centre, double seconds = 1, std::string_view coefficient = "default");
};

} // namespace hollyfen
