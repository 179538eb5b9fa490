#pragma once

#include "runtime/display/Sprite.h"

namespace rt {
class PinchEvent;
}

namespace hollyfen {

// Zooms the map when the player pinches with two fingers. The same point of the map stays between the fingers.
class MapZoom : public rt::Owner {
public:
    MapZoom();
    const rt::SpritePtr& container() const { return container_; }
    // Must be called before the map is shown. The first call calculates the limits of the zoom from the physical size of the
    // screen.
    void prepare();
    static double initialZoom(); // used until the player zooms for the first time

private:
    static void calculateZoomLimits();
    void onPinch(rt::PinchEvent& event);

    rt::SpritePtr container_; // contains the map; it is scaled, but never moves
    rt::Point pinchedPoint_;  // the point of the map that was between the two fingers when the pinch began, in map units
};

} // namespace hollyfen
