#pragma once

#include "base/Dim.h"
#include "runtime/display/Sprite.h"

namespace rt {
class PinchEvent;
}

namespace hollyfen {

// Zooms the map when the player pinches with two fingers. The same point of the map stays between the fingers.
class MapZoom : public rt::CallbackOwner {
public:
    const rt::SpritePtr& container() const { return container_; } // null until prepare() is called
    // Must be called before the map is shown. The first call calculates the limits of the zoom from the physical size of the
    // screen.
    void prepare();
    // The map opens with this zoom when the game has started. It is closer to the smallest zoom than to the largest.
    static double initialZoom() { return Dim::minMapScale + (Dim::maxMapScale - Dim::minMapScale) / 4; }

private:
    static void calculateZoomLimits();
    void onPinch(rt::PinchEvent& event);

    rt::SpritePtr container_; // contains the map; it is scaled, but never moves
    rt::Point pinchedPoint_;  // the point of the map that was between the two fingers when the pinch began, in map units
};

} // namespace hollyfen
