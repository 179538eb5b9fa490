#pragma once

#include "runtime/display/Sprite.h"

#include <string_view>

namespace hollyfen {

// Plays short effects that consist of many small pictures (particles). If the container that shows an effect is disposed, the
// effect disappears.
class ParticleManager {
public:
    static constexpr double CONST_GRAVITY = 30; // usual value of `gravitationalConstant` for falling particles

    static inline bool isPaused = false; // true: all effects stand still, and no new effect starts

    // `preset` is the key of a ParticlesPreset. `rotation` is the angle of the particles in radians; 0: the preset decides.
    static void createParticles(rt::Sprite& container, std::string_view preset, double x = 0, double y = 0, double rotation = 0);
    // Sets the object whose FRAME events move the particles. Null: use the game's root object.
    static void init(rt::DisplayObject* root = nullptr);

private:
    static void onFrame();
};

} // namespace hollyfen
