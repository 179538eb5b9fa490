#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

// The clouds in front of the locations that the player has not reached yet. The clouds slowly move to the left and back.
class MapClouds : public rt::Picture {
public:
    // These distances start at the upper edge of the location that the player has reached. They are in map units.
    static constexpr double distanceAboveLocation = 350 * 760.0 / 900; // distance to the upper edge of the clouds
    static constexpr double scrollLimit = 200 * 760.0 / 900;           // how far the player can scroll up beyond the location
    static constexpr double raisedScrollLimit = 280; // like `scrollLimit`, but used directly after a zoom or a screen resize

    MapClouds();
    void setX(double x) override;
    void centreAndSway();       // moves the clouds to the middle of the screen and restarts their animation
    bool needsCentring() const; // true if the clouds must be centred again, because the screen size has changed

protected:
    void onCreated() override;
};

} // namespace hollyfen
