#pragma once

#include <algorithm>
#include <cmath>

namespace rt {

// Returns the number of pixels for a side that is `units` long. The subtraction prevents a rounding error from adding a pixel.
inline int pixelsFor(double units, double scale) { return std::max(1, int(std::ceil(units * scale - 1e-6))); }

} // namespace rt
