#pragma once

#include "runtime/display/DisplayObject.h"

#include <span>
#include <vector>

namespace hollyfen {

class Container;

// Fits a layout that was drawn for a wide screen to any screen: its width spans the screen's longer side, and chosen children
// keep their distance to the right or the lower edge. It lives in the element whose children it moves.
class EdgeAnchors {
public:
    enum Edges { NONE = 0, RIGHT = 1, BOTTOM = 2, CORNER = RIGHT | BOTTOM };
    struct Rule {
        const char* child;
        Edges edges;
    };

    static double scale();     // of the layout, under the display root
    static rt::Rect inSight(); // the screen in the layout's units

    void record(const Container& layout, std::span<const Rule> rules); // where those children stand now
    void apply() const;
    double widthOf(const rt::DisplayObject& child) const; // at rest: a button that springs has another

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
