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
double usableScreenLength() {
    if (Dim::pixelWidth > Dim::pixelHeight) return std::min<double>(Dim::pixelWidth, maxLandscapeRatio * Dim::pixelHeight);
    return std::min<double>(Dim::pixelHeight, maxPortraitRatio * Dim::pixelWidth);
}

} // namespace

double EdgeAnchors::layoutScale() { return usableScreenLength() / Dim::MOB_GUI_WIDTH / Root3d::instance->scaleX(); }

// Do not use layoutScale() here. Its rounding errors could move a child by a whole unit, because placeChildren() cuts off the
// decimals.
rt::Rect EdgeAnchors::visibleArea() {
    const double longer = usableScreenLength();
    return {0, 0, Dim::pixelWidth * Dim::MOB_GUI_WIDTH / longer, Dim::pixelHeight * Dim::MOB_GUI_WIDTH / longer};
}

void EdgeAnchors::recordPositions(const Container& layout, std::span<const Rule> rules) {
    for (const Rule& rule : rules) {
        rt::DisplayObject& child = layout.getChild(rule.child);
        anchoredChildren_.push_back({&child, rule.screenEdges, child.position(), child.width()});
    }
}

// Called when the size of the screen has changed. Moves the buttons and other children of the layout, so that they keep their
// distance from the right or lower edge of the screen.
void EdgeAnchors::placeChildren() const {
    // Find out how much smaller the screen is than the layout. The result is negative if the screen is larger.
    const rt::Rect screen = visibleArea();
    const double missingWidth = std::trunc(Dim::MOB_GUI_WIDTH - screen.width);
    const double missingHeight = std::trunc(Dim::MOB_GUI_HEIGHT - screen.height);

    // Move each child by this difference, starting from its position in the layout. A child at the right edge moves to the left,
    // and a child at the lower edge moves up.
    for (const AnchoredChild& anchored : anchoredChildren_) {
        const double moveLeft = anchored.screenEdges & RIGHT ? missingWidth : 0;
        const double moveUp = anchored.screenEdges & BOTTOM ? missingHeight : 0;
        anchored.child->setPosition(anchored.position.x - moveLeft, anchored.position.y - moveUp);
    }
}

double EdgeAnchors::widthWithoutAnimation(const rt::DisplayObject& child) const {
    const auto anchored = std::ranges::find(anchoredChildren_, &child, &AnchoredChild::child);
    return anchored == anchoredChildren_.end() ? child.width() : anchored->width;
}

} // namespace hollyfen
