#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

// Shakes the whole screen by enlarging it for a moment by the factor `scale`. The point `epicentre`, in stage pixels, does not
// move. If the screen is already shaking, the new shake replaces the old one.
void shakeGround(rt::Point epicentre, double scale);

} // namespace hollyfen
