#pragma once

#include "runtime/display/DisplayObject.h"

#include <span>
#include <vector>

namespace hollyfen {

class Container;

// Keeps a layout's children near the edges of the screen. Must not outlive these children.
class EdgeAnchors {
public:
    enum Edges { NONE = 0, RIGHT = 1, BOTTOM = 2, CORNER = RIGHT | BOTTOM };
    struct Rule {
        const char* child;
        Edges edges;
    };

    static double scale();         // scale for a layout that is a direct child of the display root
    static rt::Rect visibleArea(); // the part of the layout that is visible on the screen, in layout units

    // Stores the positions and widths that apply() needs.
    void record(const Container& layout, std::span<const Rule> rules);
    void apply() const; // moves the children to their positions for the current screen size
    // Returns the width from record(). A button's current width changes during its animation.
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
