#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

#include <string_view>

namespace hollyfen {

// A blast that throws the claimed neighbours away from its centre.
class ExplodeAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;

protected:
    void defineVulnerableItems() override; // claims bugs, too
    void blastNeighboursFromEpicentre(rt::Point centre, double seconds = 1, std::string_view coefficient = "default");
};

} // namespace hollyfen
