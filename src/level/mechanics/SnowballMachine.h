#pragma once

#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

// Not built yet.
class SnowballMachine : public LevelPart {
public:
    SnowballMachine(int, double) {}
    bool anySnowdriftMeltdown = false; // in the last act
    void act(const std::function<void()>& complete) { complete(); }
};

} // namespace hollyfen
