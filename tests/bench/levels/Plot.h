#pragma once

#include "Measure.h"

namespace levelbench {

// An SVG chart of the win rates by level. A band behind each rate shows where it should lie.
std::string plot(const std::map<int, Measure>& measures, const std::map<int, Aim>& aims);

} // namespace levelbench
