#pragma once

#include "runtime/display/Text.h"
#include "runtime/layout/Svg.h"

#include <vector>

namespace rt::svg {

// A text effect from a <filter> element. `plain`: a blur without a colour, stored as a glow.
struct Effect : TextEffect {
    bool plain = false;
};
// Converts a <filter> element into text effects. The effect nearest to the letters comes first.
std::vector<Effect> effects(pugi::xml_node filter);

// Returns `area` with the filter's blurs and shadows. `place` converts the filter's units to the units of `area`.
Rect filterBounds(pugi::xml_node filter, const Rect& area, const Matrix& place);

} // namespace rt::svg
