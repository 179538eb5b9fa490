#pragma once

#include "runtime/display/Text.h"
#include "runtime/layout/Svg.h"

#include <vector>

namespace rt::svg {

// A text effect that was read from a <filter> element. A blur without a colour is stored as a glow with `keepsColors` = true.
struct FilterEffect : TextEffect {
    bool keepsColors = false;
};
// Converts a <filter> element into effects, such as a glow or a shadow, for a text or for another child of a layout. The element
// may contain blurs, floods, offsets and merges. The effects are sorted from front to back.
std::vector<FilterEffect> readFilterEffects(pugi::xml_node filter);

// Returns the area that a drawing covers after the filter has been applied. `area` is the area that the drawing covers without
// the filter. `filterToArea` converts the filter's coordinates to the coordinates of `area`.
Rect filterBounds(pugi::xml_node filter, const Rect& area, const Matrix& filterToArea);

} // namespace rt::svg
