#pragma once

#include "runtime/display/DisplayObject.h"

#include <span>
#include <vector>

namespace hollyfen {

class Container;

// Fits a layout that was drawn for a wide screen to any screen. The layout's width is scaled to the screen's longer side, and the
// children named in the rules keep their distance to the right or lower edge. Make this object a member of the element that owns
// these children, because it keeps pointers to them.
class EdgeAnchors {
public:
    enum Edges { NONE = 0, RIGHT = 1, BOTTOM = 2, CORNER = RIGHT | BOTTOM };
    struct Rule {
        const char* child;
        Edges edges;
    };

    static double scale();     // scale of the layout as a child of the display root
    static rt::Rect inSight(); // the visible area, in layout units

    void record(const Container& layout, std::span<const Rule> rules); // remembers the children's current positions
    void apply() const;
    double widthOf(const rt::DisplayObject& child) const; // recorded width, unaffected by a button's animation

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
