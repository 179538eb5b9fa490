#pragma once

#include "runtime/display/Text.h"
#include "runtime/layout/Svg.h"

#include <vector>

namespace rt::svg {

// What a <filter> of blurs, floods, offsets and merges does to letters, from the innermost outwards. A blur without colour is a
// glow with `plain` set.
struct Effect : TextEffect {
    bool plain = false;
};
std::vector<Effect> effects(pugi::xml_node filter);

// What an area becomes that is drawn through the filter. `place` leads from the filter's units to the area's.
Rect filterBounds(pugi::xml_node filter, const Rect& area, const Matrix& place);

} // namespace rt::svg
