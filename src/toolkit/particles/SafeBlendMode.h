#pragma once

#include "runtime/gpu/Filter.h"

namespace hollyfen {

// The blend mode for glowing effects. Additive blending is not used, because it would turn bright backgrounds white.
struct SafeBlendMode {
    static constexpr rt::Blend ADD = rt::Blend::Screen;
};

} // namespace hollyfen
