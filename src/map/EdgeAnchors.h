#pragma once

#include "runtime/display/DisplayObject.h"

#include <span>
#include <vector>

namespace hollyfen {

class Container;

// Adapts a layout to the size of the screen. In both orientations, the layout's scale is the longer side of the screen divided by
// the layout's width. The children that are named in the rules keep their distance to the right or lower edge of the screen. An
// EdgeAnchors object stores pointers to these children, so it must not exist longer than they do.
class EdgeAnchors {
public:
    enum Edges { NONE = 0, RIGHT = 1, BOTTOM = 2, CORNER = RIGHT | BOTTOM };
    struct Rule {
        const char* child;
        Edges edges;
    };

    static double scale();     // scale for a layout that is a direct child of the display root
    static rt::Rect inSight(); // the part of the layout that is visible on the screen, in layout units

    // Stores the current positions and widths of the children that `rules` names. Must be called before apply().
    void record(const Container& layout, std::span<const Rule> rules);
    void apply() const; // moves the children to their positions for the current screen size
    // Returns the width that the child had when record() was called. Use this width to place other objects beside a button,
    // because the button's current width changes while the button is animated.
    double widthOf(const rt::DisplayObject& child) const;

private:
    struct Place {
        rt::DisplayObject* child;
        Edges edges;
        rt::Point position;
        double width;
    };
    std::vector<Place> places_;
};

} // namespace hollyfen
