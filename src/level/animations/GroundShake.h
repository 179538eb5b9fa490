#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

// Shakes the screen by enlarging it for a moment by the factor `scale`. The point `epicentre`, in stage pixels, does not move.
void shakeGround(rt::Point epicentre, double scale);

} // namespace hollyfen
