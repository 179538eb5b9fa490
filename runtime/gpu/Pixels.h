#pragma once

#include <algorithm>
#include <cmath>

namespace rt {

// Number of pixels for a side of a picture, rounded up. Ignores tiny rounding errors in `units * scale`.
inline int pixelsFor(double units, double scale) { return std::max(1, int(std::ceil(units * scale - 1e-6))); }

} // namespace rt
