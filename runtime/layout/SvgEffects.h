#pragma once

#include "runtime/display/Text.h"
#include "runtime/layout/Svg.h"

#include <vector>

namespace rt::svg {

// A text effect that was read from a <filter>. A blur without a colour is stored as a glow with `plain` = true.
struct Effect : TextEffect {
    bool plain = false;
};
// Converts a <filter> of blurs, floods, offsets and merges into text effects, from the innermost to the outermost.
std::vector<Effect> effects(pugi::xml_node filter);

// Returns the area that `area` covers after the filter is applied. `place` converts the filter's units to the units of `area`.
Rect filterBounds(pugi::xml_node filter, const Rect& area, const Matrix& place);

} // namespace rt::svg
