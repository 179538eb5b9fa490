#pragma once

#include "runtime/display/Sprite.h"

#include <string_view>

namespace hollyfen {

// Plays short effects that consist of many small pictures. If the container is disposed before an effect ends, the effect
// disappears with it.
class ParticleManager {
public:
    static constexpr double CONST_GRAVITY = 30; // usual `gravitationalConstant` of falling particles

    static inline bool pause = false; // true: running effects stand still, and no new ones start

    // `preset`: a key of ParticlesPreset. `x` and `y`: position in the container, truncated to whole units. `rotation`: in
    // radians; 0: as defined by the preset.
    static void createParticles(rt::Sprite& container, std::string_view preset, double x = 0, double y = 0, double rotation = 0);
    // The FRAME events of `root` drive the particles. Null: use the game's root.
    static void init(rt::DisplayObject* root = nullptr);

private:
    static void onFrame();
};

} // namespace hollyfen
