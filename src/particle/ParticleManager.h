#pragma once

#include "display/Sprite.h"

#include <string>

namespace hollyfen {

// Not built yet.
class ParticleManager {
public:
    static inline bool pause = false;
    static void createParticles(rt::Sprite&, const std::string&, double, double, double = 0) {}
};

} // namespace hollyfen
