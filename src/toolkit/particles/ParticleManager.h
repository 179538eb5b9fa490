#pragma once

#include "runtime/display/Sprite.h"

#include <string_view>

namespace hollyfen {

// Short effects of many small pictures. An emission runs its whole life in the container it was given; when that goes first,
// nothing is left to see, and that is all.
class ParticleManager {
public:
    static constexpr double CONST_GRAVITY = 30; // what most of the falling particles feel

    static inline bool pause = false; // nothing new, and what is there stands still

    // `preset`: a key of ParticlesPreset; the point is in the container's units and loses its fractions. A rotation of 0 leaves
    // it to the preset.
    static void createParticles(rt::Sprite& container, std::string_view preset, double x = 0, double y = 0, double rotation = 0);
    static void init(rt::DisplayObject* root = nullptr); // whose frames drive the particles; none: the game's root

private:
    static void onFrame();
};

} // namespace hollyfen
