#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Creates the decorations of the map's locations:
// - the boss in the location of the player's level
// - a dotted road between the levels that the player has reached
// - the animated pictures that are defined in the layout "animation_in_location_N"
class MapAnimatorHF {
public:
    static constexpr int LENGHT_CAT_STEP = 30; // distance between two dots of the road, in map units

    static void init();
    // Returns the layer with the location's decorations; null: there is no such location. The layer must not be disposed, because
    // it is used again when the player scrolls back.
    static rt::SpritePtr returnAnimationToLocation(int location);
    static void removeAnimationExceptLocation(int low, int high);
    static void deleteAllAnimation();         // deletes the decorations of all locations that have levels
    static rt::PicturePtr currentBossImage(); // returns the picture of the boss; null: the boss's location is not loaded
};

} // namespace hollyfen
