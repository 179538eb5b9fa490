#include "map/EdgeAnchors.h"

#include "base/Dim.h"
#include "toolkit/Root3d.h"
#include "toolkit/containers/Container.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

// The elements of the layout grow with the screen's longer side, but only until this side is `maxPortraitRatio` times (in
// portrait orientation) or `maxLandscapeRatio` times (in landscape orientation) as long as the shorter side.
constexpr double maxPortraitRatio = 21.0 / 9, maxLandscapeRatio = 2;

// Returns the length of the screen's longer side. For a very long screen, returns a smaller value, so that the layout's elements
// do not overlap.
double limitedLongerSide() {
    return std::max(std::min<double>(Dim::pixelWidth, maxLandscapeRatio * Dim::pixelHeight),
                    std::min<double>(Dim::pixelHeight, maxPortraitRatio * Dim::pixelWidth));
}

} // namespace

double EdgeAnchors::layoutScale() { return limitedLongerSide() / Dim::MOB_GUI_WIDTH / Root3d::instance->scaleX(); }

// Do not use layoutScale() here. Its rounding errors could move a child by a whole unit, because placeChildren() cuts off the
// decimals.
rt::Rect EdgeAnchors::visibleArea() {
    const double longer = limitedLongerSide();
    return {0, 0, Dim::pixelWidth * Dim::MOB_GUI_WIDTH / longer, Dim::pixelHeight * Dim::MOB_GUI_WIDTH / longer};
}

void EdgeAnchors::recordPositions(const Container& layout, std::span<const Rule> rules) {
    for (const Rule& rule : rules) {
        rt::DisplayObject& child = layout.getChild(rule.child);
        anchoredChildren_.push_back({&child, rule.edges, child.position(), child.width()});
    }
}

void EdgeAnchors::placeChildren() const {
    const rt::Rect screen = visibleArea();
    const double dx = std::trunc(Dim::MOB_GUI_WIDTH - screen.width), dy = std::trunc(Dim::MOB_GUI_HEIGHT - screen.height);
    for (const AnchoredChild& place : anchoredChildren_)
        place.child->setPosition(place.position.x - (place.edges & RIGHT ? dx : 0),
                                 place.position.y - (place.edges & BOTTOM ? dy : 0));
}

double EdgeAnchors::recordedWidth(const rt::DisplayObject& child) const {
    const auto place = std::ranges::find(anchoredChildren_, &child, &AnchoredChild::child);
    return place == anchoredChildren_.end() ? child.width() : place->width;
}

} // namespace hollyfen
