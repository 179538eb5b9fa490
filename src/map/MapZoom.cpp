#include "map/MapZoom.h"

#include "app/Display.h"
#include "base/Dim.h"
#include "map/Map.h"
#include "runtime/display/Touch.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr double centimetresPerInch = 2.54;
constexpr double bestColumnWidth = 0.9 * 9.5 * 1.1; // in centimetres
constexpr double zoomRange = 1;                     // difference between the largest and the smallest zoom

} // namespace

MapZoom::MapZoom() : container_(rt::make<rt::Sprite>()) {}

double MapZoom::initialZoom() { return Dim::minMapScale + (Dim::maxMapScale - Dim::minMapScale) / 4; }

// Calculates how far the player can zoom the map in and out. The level buttons are in a column in the middle of the map. On a
// small screen, the buttons would be tiny. So the smaller the screen, the further the player can zoom in. With the best zoom, the
// column is about 9 cm wide.
void MapZoom::calculateZoomLimits() {
    // Measure the shorter side of the screen in centimetres.
    const double screenWidthInInches = std::min(Dim::pixelWidth, Dim::pixelHeight) / Dim::DPI;
    const int screenWidth = std::max(1, int(screenWidthInInches * centimetresPerInch)); // in whole centimetres

    // With a zoom of 1, the column is as wide as a portrait screen. For example, if the screen is 5 cm wide, a zoom of 1.9 makes
    // the column 9.4 cm wide. The player then sees only a part of the column, and can scroll to the side.
    const double bestZoom = std::max(1.0, bestColumnWidth / screenWidth);

    // The player can zoom in and out from there. For example, if the best zoom is 1.9, the limits are 1.4 and 2.4. The smallest
    // zoom is at least 1, so that the map always fills the screen.
    Dim::minMapScale = std::max(1.0, bestZoom - zoomRange / 2);
    Dim::maxMapScale = Dim::minMapScale + zoomRange;

    // Set the zoom with which the map opens.
    Dim::mapScale = initialZoom();
}

// Called whenever the player enters the map. Prepares `container_`, to which the caller then adds the map. Its scale is the zoom.
void MapZoom::prepare() {
    Display::isZoom = false; // the player may have left the map while zooming

    // When the map opens for the first time, calculate the zoom from the size of the screen. This also sets `Dim::mapScale`.
    if (Dim::mapScale == 0) calculateZoomLimits();

    // If the game has ended and started again in the same process, the old container cannot be used any more.
    if (container_->isDisposed()) container_ = rt::make<rt::Sprite>();

    // Apply the zoom, and let the player change it with two fingers.
    container_->on(rt::PinchEvent::PINCH, this, &MapZoom::onPinch);
    container_->setScale(Dim::mapScale);
}

// Called while the player moves two fingers apart or together on the map. Zooms the map. The same point of the map stays between
// the fingers.
void MapZoom::onPinch(rt::PinchEvent& event) {
    // While `Display::isZoom` is true, the map cannot be dragged with one finger.
    const bool hasJustBegun = !Display::isZoom;
    Display::isZoom = !event.ended;
    if (event.ended) return;

    // When the pinch begins, remember which point of the map is between the fingers.
    Map& map = Map::getInstance();
    if (hasJustBegun) pinchedPoint_ = map.toLocal(event.centre);

    // Change the zoom, but not beyond its limits.
    Dim::mapScale = std::clamp(Dim::mapScale * event.scaleFactor, Dim::minMapScale, Dim::maxMapScale);
    container_->setScale(Dim::mapScale);

    // This has moved the remembered point away from the fingers. Move the map to put the point between the fingers again.
    const rt::Point movement = map.toLocal(event.centre) - pinchedPoint_;
    map.moveAfterZoom(movement);
}

} // namespace hollyfen
