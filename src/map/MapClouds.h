#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

// The bank of clouds over the locations that the player has not reached. It sways while the map's clock runs.
class MapClouds : public rt::Picture {
public:
    // Map units above the upper edge of the player's location.
    static constexpr double rise = 350 * 760.0 / 900;  // of the picture's own upper edge
    static constexpr double sight = 200 * 760.0 / 900; // how far the screen may follow
    static constexpr double farSight = 280;            // the same after a change of size or zoom

    MapClouds();
    void setX(double x) override;
    void centre(); // on the screen; the sway begins anew
    bool hasStrayed() const;

protected:
    void created() override;
};

} // namespace hollyfen
