#pragma once

#include "runtime/display/DisplayObject.h"

#include <span>
#include <vector>

namespace hollyfen {

class Container;

// Keeps children of a layout at the same distance from the right or lower edge of the screen, whatever the size of the screen.
// Must not exist longer than these children.
class EdgeAnchors {
public:
    enum ScreenEdges { NONE = 0, RIGHT = 1, BOTTOM = 2, BOTTOM_RIGHT = RIGHT | BOTTOM };
    struct Rule {
        const char* child;
        ScreenEdges screenEdges;
    };

    static double layoutScale();   // scale for a layout that is a direct child of the display root
    static rt::Rect visibleArea(); // the part of the layout that is visible on the screen, in layout units

    // Stores the current positions and widths of the children that `rules` names. Must be called before placeChildren().
    void recordPositions(const Container& layout, std::span<const Rule> rules);
    void placeChildren() const; // moves the children to their positions for the current screen size
    // Returns the child's width at the time of recordPositions(). The current width changes while a button is animated.
    double widthWithoutAnimation(const rt::DisplayObject& child) const;

private:
    struct AnchoredChild {
        rt::DisplayObject* child;
        ScreenEdges screenEdges;
        rt::Point position;
        double width;
    };
    std::vector<AnchoredChild> anchoredChildren_;
};

} // namespace hollyfen
