#include "map/MapZoom.h"

#include "app/Display.h"
#include "base/Dim.h"
#include "map/Map.h"
#include "runtime/display/Touch.h"

#include <algorithm>
#include <utility>

namespace hollyfen {
namespace {

constexpr double centimetresPerInch = 2.54;
constexpr double bestColumnWidth = 0.9 * 9.5 * 1.1; // in centimetres
constexpr double zoomRange = 1;                     // difference between the largest and the smallest zoom

} // namespace

MapZoom::MapZoom() : container_(rt::make<rt::Sprite>()) {}

// The levels are in a column in the middle of the map. This column should be at least 9 cm wide on every device. With a zoom of
// 1, the column is as wide as a portrait screen, so a smaller screen needs a larger zoom. For example, the best zoom for a screen
// with a width of 5 cm is 1.9.
void MapZoom::calculateZoomLimits() {
    const double screenWidthInInches = std::min(Dim::pixelWidth, Dim::pixelHeight) / Dim::DPI;
    const int screenWidth = std::max(1, int(screenWidthInInches * centimetresPerInch)); // in whole centimetres
    const double bestZoom = std::max(1.0, bestColumnWidth / screenWidth);
    // The player can zoom in and out from there, but the map always fills the screen.
    Dim::minMapScale = std::max(1.0, bestZoom - zoomRange / 2);
    Dim::maxMapScale = Dim::minMapScale + zoomRange;
    Dim::mapScale = initialZoom();
}

double MapZoom::initialZoom() { return Dim::minMapScale + (Dim::maxMapScale - Dim::minMapScale) / 4; }

void MapZoom::prepare() {
    Display::isZoom = false; // the flag is still true if the player has left the map while pinching
    if (Dim::mapScale == 0) calculateZoomLimits();
    if (container_->isDisposed()) container_ = rt::make<rt::Sprite>();
    container_->on(rt::PinchEvent::PINCH, this, &MapZoom::onPinch);
    container_->setScale(Dim::mapScale);
}

void MapZoom::onPinch(rt::PinchEvent& event) {
    const bool hasJustBegun = !Display::isZoom;
    Display::isZoom = !event.ended;
    if (event.ended) return;
    Map& map = Map::getInstance();
    if (hasJustBegun) pinchedPoint_ = map.toLocal(event.centre);
    Dim::mapScale = std::clamp(Dim::mapScale * event.scaleFactor, Dim::minMapScale, Dim::maxMapScale);
    container_->setScale(Dim::mapScale);

    // The zoom has put another point of the map between the fingers. Move the map to put the pinched point there again.
    const rt::Point movement = map.toLocal(event.centre) - pinchedPoint_;
    map.moveAfterZoom(movement);
}

} // namespace hollyfen
