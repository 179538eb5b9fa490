#pragma once

#include "runtime/display/Geometry.h"

namespace hollyfen {

// Enlarges the whole screen for a moment around a point (in stage pixels). A new shake replaces a running one.
void shakeGround(rt::Point epicentre, double scale);

} // namespace hollyfen
