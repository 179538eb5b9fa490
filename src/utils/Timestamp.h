#pragma once

#include "anim/Time.h"

namespace hollyfen {

// Not built yet.
class Timestamp {
public:
    static std::uint32_t time() { return std::uint32_t(rt::wallClock()); }
};

} // namespace hollyfen
