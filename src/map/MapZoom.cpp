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
// The best zoom for a screen with a width of 1 cm. For other screens, this value is divided by the screen's width in centimetres.
constexpr double bestZoomForOneCentimetre = 0.9 * 9.5 * 1.1;
constexpr double halfZoomRange = 0.5; // difference between the best zoom and the smallest or largest zoom

} // namespace

MapZoom::MapZoom() : container_(rt::make<rt::Sprite>()) {}

void MapZoom::calculateZoomLimits() {
    const int centimetres = std::max(1, int(std::min(Dim::pixelWidth, Dim::pixelHeight) / Dim::DPI * centimetresPerInch));
    const double best = std::max(1.0, bestZoomForOneCentimetre / centimetres);
    Dim::minMapScale = std::max(1.0, best - halfZoomRange);
    Dim::maxMapScale = Dim::minMapScale + 2 * halfZoomRange;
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
