#include "map/MapZoom.h"

#include "app/Display.h"
#include "base/Dim.h"
#include "map/Map.h"
#include "runtime/display/Touch.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr double centimetresPerInch = 2.54;
constexpr double comfortableColumnWidth = 0.9 * 9.5 * 1.1; // in centimetres
constexpr double zoomRange = 1;                            // difference between the largest and the smallest zoom

} // namespace

// Calculates how far the player can zoom the map in and out. On a small screen, the zoom is larger, because the level buttons
// would otherwise be tiny. Examples:
// - screen 5 cm wide: the map opens with a zoom of 1.6, and the player can change it from 1.4 to 2.4
// - screen 10 cm wide: the map opens with a zoom of 1.25, and the player can change it from 1 to 2
void MapZoom::calculateZoomLimits() {
    // Measure the shorter side of the screen in centimetres.
    const double screenWidthInInches = std::min(Dim::pixelWidth, Dim::pixelHeight) / Dim::DPI;
    const int screenWidth = std::max(1, int(screenWidthInInches * centimetresPerInch)); // in whole centimetres

    // With a zoom of 1, the column of level buttons is as wide as a portrait screen. Choose the limits so that this column is at
    // least 9.4 cm wide when the player has zoomed in halfway. The map must always fill the screen, so the zoom is never below 1.
    const double halfwayZoom = comfortableColumnWidth / screenWidth;
    Dim::minMapScale = std::max(1.0, halfwayZoom - zoomRange / 2);
    Dim::maxMapScale = Dim::minMapScale + zoomRange;

    // The map opens with a zoom near the lower limit, so that the player sees many levels.
    Dim::mapScale = initialZoom();
}

// Called whenever the player enters the map. Prepares `container_`, to which the caller then adds the map. Its scale is the zoom.
void MapZoom::prepare() {
    Display::isZoom = false; // the player may have left the map while zooming

    // When the map opens for the first time, calculate the zoom from the size of the screen. This also sets `Dim::mapScale`.
    if (Dim::mapScale == 0) calculateZoomLimits();

    // Create the container at the first call, and let the player zoom it with two fingers. If the game has ended and started
    // again in the same process, the old container is disposed and must be replaced.
    if (!container_ || container_->isDisposed()) {
        container_ = rt::make<rt::Sprite>();
        container_->on(rt::PinchEvent::PINCH, this, &MapZoom::onPinch);
    }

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
    map.correctPositionAfterZoom(movement);
}

} // namespace hollyfen
