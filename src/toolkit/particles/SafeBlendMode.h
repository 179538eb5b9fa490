#pragma once

#include "runtime/gpu/Filter.h"

namespace hollyfen {

// How glowing effects are drawn. True adding would burn bright ground out to white, so they screen it.
struct SafeBlendMode {
    static constexpr rt::Blend ADD = rt::Blend::Screen;
};

} // namespace hollyfen
