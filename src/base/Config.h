#pragma once

namespace hollyfen {

class Config {
public:
    // A pulsing text grows for this many seconds, and then shrinks for the same time.
    static constexpr double TEXT_FIELD_SCALE_TIME = 0.2;
};

} // namespace hollyfen
