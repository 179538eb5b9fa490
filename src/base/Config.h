#pragma once

namespace hollyfen {

class Config {
public:
    static constexpr double TEXT_FIELD_SCALE_TIME = 0.2; // seconds of each half of the pulse that draws the eye to a text
};

} // namespace hollyfen
