#pragma once

#include "display/Sprite.h"

#include <string>

namespace hollyfen {

// Not built yet.
class ParticleManager {
public:
    static void createParticles(rt::Sprite&, const std::string&, double, double, double = 0) {}
};

} // namespace hollyfen
