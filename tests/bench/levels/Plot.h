#pragma once

#include "Measure.h"

namespace levelbench {

// An SVG picture of the win rates by level, each before the band in which it should lie.
std::string plot(const std::map<int, Measure>& measures, const std::map<int, Aim>& aims);

} // namespace levelbench
