#pragma once

namespace hollyfen {

class Config {
public:
    static constexpr double TEXT_FIELD_SCALE_TIME = 0.2; // seconds in which a pulsing text grows, and then shrinks again
};

} // namespace hollyfen
