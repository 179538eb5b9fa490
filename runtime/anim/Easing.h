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

double eased(Ease ease, double share); // 0 at 0, 1 at 1
Ease easeNamed(std::string_view name); // "inQuad", "outElastic" ...; linear and a log line for an unknown name

} // namespace rt
