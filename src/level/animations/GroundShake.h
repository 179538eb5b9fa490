#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

// The whole screen jumps up about a point (in stage pixels) and drops back. A second shake takes the place of the first.
void shakeGround(rt::Point epicentre, double scale);

} // namespace hollyfen
