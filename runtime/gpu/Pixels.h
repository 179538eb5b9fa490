#pragma once

#include <algorithm>
#include <cmath>

namespace rt {

// Returns how many pixels are needed for a side that is `units` long, at `scale` pixels per unit. The result is rounded up. The
// subtraction prevents a rounding error in `units * scale` from adding a pixel.
inline int pixelsFor(double units, double scale) { return std::max(1, int(std::ceil(units * scale - 1e-6))); }

} // namespace rt
