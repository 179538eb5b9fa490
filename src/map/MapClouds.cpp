#include "map/MapClouds.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "level/AtlasTextures.h"
#include "map/Map.h"
#include "toolkit/Root3d.h"

#include <cmath>

namespace hollyfen {
namespace {

constexpr double pictureWidth = Map::mapSize.width; // in pixels; the clouds' picture is as large as the picture of a location
constexpr double scaleOfLocations = Map::locationHeight / Map::mapSize.height;
constexpr double overhang = 40; // in pixels; how far the clouds extend beyond a location on each side
constexpr double cloudEnlargement = (pictureWidth + 2 * overhang) / pictureWidth;
constexpr double swayDistance = 20, swaySeconds = 5; // distance and duration of the clouds' movement in one direction
constexpr double movementStep = 0.25;                // in pixels, see setX()

} // namespace

// textureOf() needs the name of an atlas and the name of a picture in it. Here, both names are the same, because this atlas
// contains only the picture of the clouds.
MapClouds::MapClouds() : Picture(textureOf(Root3dAsset::TEXTURE_CLOUDS, Root3dAsset::TEXTURE_CLOUDS)) {}

// Called when the clouds are created. The clouds cover the locations of the map that the player has not reached yet. Their
// picture is as large as the picture of a location, so it needs the same scale. It is then enlarged a little, so that the clouds
// extend beyond the location on both sides.
void MapClouds::onCreated() {
    setName("clouds");
    setTouchable(false);
    setPivot(pictureWidth / 2, 0);                 // the middle of the upper edge
    setScale(cloudEnlargement * scaleOfLocations); // `cloudEnlargement` is slightly more than 1
    centreAndSway();
}

// Moves the clouds in steps of a quarter of a pixel. Each movement redraws a third of the
// screen, and smaller steps would be invisible.
void MapClouds::setX(double x) {
    const double middle = Dim::W_S / 2.0;
    const double pixelsPerUnit = Root3d::instance ? Root3d::instance->scaleX() : 1;
    const double steps = std::trunc((x - middle) * pixelsPerUnit / movementStep);
    Picture::setX(middle + steps * movementStep / pixelsPerUnit);
}

// Called when the clouds are created, and when the size of the screen changes. Moves the clouds to the middle of the screen. From
// there, they slowly move to the left and back, again and again.
void MapClouds::centreAndSway() {
    setX(Dim::W_S / 2.0);

    // Replace the old animation, because it would move the clouds around the old place.
    Map::animationClock().removeTweens(this);
    Map::animationClock()
        .tween(this, swaySeconds, rt::Ease::InOutQuad)
        .moveXTo(x() - swayDistance)
        .repeatForever()
        .alternateDirection();
}

bool MapClouds::needsCentring() const { return std::abs(x() - Dim::W_S / 2.0) > swayDistance + movementStep; }

} // namespace hollyfen
