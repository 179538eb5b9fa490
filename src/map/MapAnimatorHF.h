#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Dresses the locations of the map: the boss where the player is, dots along the road behind him, and the decorations of the
// layout "animation_in_location_N", which move on the map's clock. The layers are its own: the map shows them and takes them
// off, but frees none.
class MapAnimatorHF {
public:
    static constexpr int LENGHT_CAT_STEP = 30; // from dot to dot

    static void init();
    // Its origin lies on the location's upper edge. It stays the same until it is removed, so that birds fly on when the map has
    // shown something else, but the dots follow the player. None for a number that no location can have.
    static rt::SpritePtr returnAnimationToLocation(int location);
    static void removeAnimationExceptLocation(int low, int high);
    static void deleteAllAnimation();         // of the locations that have levels
    static rt::PicturePtr currentBossImage(); // none while its location is not built
};

} // namespace hollyfen
