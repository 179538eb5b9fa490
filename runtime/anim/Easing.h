#pragma once

#include <string_view>

namespace rt {

enum class Ease {
    Linear,
    InQuad,
    OutQuad,
    InOutQuad,
    OutInQuad,
    InBack,
    OutBack,
    InOutBack,
    OutInBack,
    InBounce,
    OutBounce,
    InOutBounce,
    OutInBounce,
    InElastic,
    OutElastic,
    InOutElastic,
    OutInElastic,
};

double easedProgress(Ease ease, double share); // maps elapsed time (0 to 1) to progress: 0 at the start, 1 at the end
// Returns the easing with a name such as "inQuad". If the name is unknown, logs a warning and returns Linear.
Ease easeNamed(std::string_view name);

} // namespace rt
