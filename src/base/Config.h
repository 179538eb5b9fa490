#pragma once

namespace hollyfen {

class Config {
public:
    // Texts can pulse: they grow for this many seconds, and then shrink for the same time.
    static constexpr double TEXT_FIELD_SCALE_TIME = 0.2;
};

} // namespace hollyfen
