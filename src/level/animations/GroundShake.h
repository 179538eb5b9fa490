#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

// Enlarges the screen for a moment by the factor `scale`.
// `epicentre`: the point that does not move, in stage pixels.
void shakeGround(rt::Point epicentre, double scale);

} // namespace hollyfen
