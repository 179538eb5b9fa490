#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// What moves on the locations of the map. Not built yet.
class MapAnimatorHF {
public:
    static void init() {}
    static rt::SpritePtr returnAnimationToLocation(int) { return nullptr; }
    static void removeAnimationExceptLocation(int, int) {}
    static void deleteAllAnimation() {}
};

} // namespace hollyfen
