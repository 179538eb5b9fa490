#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

// Shakes the whole screen: enlarges it by the factor `scale` for a moment. `epicentre` is the point, in stage pixels, that does
// not move. If a shake is still running, the new shake replaces it.
void shakeGround(rt::Point epicentre, double scale);

} // namespace hollyfen
