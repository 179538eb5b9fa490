#pragma once

#include "runtime/display/Sprite.h"

namespace rt {
class PinchEvent;
}

namespace hollyfen {

// Holds the map and carries its zoom. Two fingers zoom around the point between them; the container itself never moves, the map
// does.
class MapZoom : public rt::Owner {
public:
    MapZoom();
    const rt::SpritePtr& container() const { return container_; }
    void prepare();        // before the map is shown; the first time it finds the bounds, which suit the screen's real size
    static double first(); // the zoom with which a run begins

private:
    static void findBounds();
    void onPinch(rt::PinchEvent& event);

    rt::SpritePtr container_;
    rt::Point held_; // what lay between the fingers when they began to pinch: in the map's units
};

} // namespace hollyfen
