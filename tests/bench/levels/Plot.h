#pragma once

#include "Measure.h"

namespace levelbench {

// Returns an SVG diagram that shows the percentage of won games for each level. Coloured bands show which percentages are
// acceptable.
std::string plot(const std::map<int, Measure>& measures, const std::map<int, Aim>& aims);

} // namespace levelbench
