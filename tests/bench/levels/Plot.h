#pragma once

#include "Measurement.h"

namespace levelbench {

// Returns an SVG diagram that shows the percentage of won games for each level. Coloured bands show which percentages are
// acceptable.
std::string diagramSvg(const std::map<int, Measurement>& measures, const std::map<int, Aim>& aims);

} // namespace levelbench
