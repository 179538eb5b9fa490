#pragma once

#include <algorithm>
#include <cmath>

namespace rt {

// How many a side of a picture needs, those that it fills in part included. What a sum of fractions is off takes none.
inline int pixelsFor(double units, double scale) { return std::max(1, int(std::ceil(units * scale - 1e-6))); }

} // namespace rt
