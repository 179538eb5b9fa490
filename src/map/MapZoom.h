#pragma once

#include "runtime/display/Sprite.h"

namespace rt {
class PinchEvent;
}

namespace hollyfen {

// Contains the map and applies the zoom to it. A pinch zooms around the point between the two fingers. The container itself never
// moves; the map moves inside it.
class MapZoom : public rt::Owner {
public:
    MapZoom();
    const rt::SpritePtr& container() const { return container_; }
    void prepare(); // call before the map is shown; the first call computes the zoom limits from the screen's physical size
    static double first(); // the zoom after the start of the game

private:
    static void findBounds();
    void onPinch(rt::PinchEvent& event);

    rt::SpritePtr container_;
    rt::Point held_; // the point between the fingers when the pinch began, in map units
};

} // namespace hollyfen
