#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Builds the decorations of the map's locations: the boss at the player's location, dots along the road that the player has
// travelled, and the pictures of the layout "animation_in_location_N", which are animated on the map's clock. It owns one layer
// per location. The map adds these layers and removes them again, but does not dispose them.
class MapAnimatorHF {
public:
    static constexpr int LENGHT_CAT_STEP = 30; // distance between two dots

    static void init();
    // Returns the location's layer, or null if the number is out of range. The layer's origin lies on the location's upper
    // edge. The layer is kept until one of the functions below removes it, so that birds fly on when the player scrolls away and
    // back. The dots are built again on every call, because the player may have moved on.
    static rt::SpritePtr returnAnimationToLocation(int location);
    static void removeAnimationExceptLocation(int low, int high);
    static void deleteAllAnimation();         // removes the layers of all locations that have levels
    static rt::PicturePtr currentBossImage(); // null while the boss's location is not built
};

} // namespace hollyfen
