#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Creates the decorations of the locations: the boss, the road and animated pictures.
class MapAnimatorHF {
public:
    static constexpr int LENGHT_CAT_STEP = 30; // distance between two dots of the road, in map units

    static void init();
    // Returns null if there is no such location. Do not dispose the layer.
    static rt::SpritePtr returnAnimationToLocation(int location);
    static void removeAnimationExceptLocation(int low, int high);
    static void deleteAllAnimation();         // deletes the layers of all locations that have levels
    static rt::PicturePtr currentBossImage(); // returns the picture of the boss; null: the boss's location is not loaded
};

} // namespace hollyfen
