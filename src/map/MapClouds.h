#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

// The clouds that cover the locations which the player has not reached yet. They sway while the map's clock runs.
class MapClouds : public rt::Picture {
public:
    // Heights above the upper edge of the player's location, in map units.
    static constexpr double rise = 350 * 760.0 / 900;  // upper edge of the clouds
    static constexpr double sight = 200 * 760.0 / 900; // how far the player can scroll up
    static constexpr double farSight = 280;            // the same limit directly after a change of screen size or zoom

    MapClouds();
    void setX(double x) override;
    void centre();           // moves the clouds to the middle of the screen and restarts the sway
    bool hasStrayed() const; // true if the clouds are off-centre because the screen size has changed

protected:
    void created() override;
};

} // namespace hollyfen
