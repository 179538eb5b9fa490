#pragma once

#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

// After every move all snow melts a little, and every few moves snowballs bury further cells, one after the other.
class SnowballMachine : public LevelPart {
public:
    // `throwCount`: balls of a throw; its fraction is the chance of one more.
    SnowballMachine(int throwPeriod, double throwCount) : throwPeriod_(throwPeriod), throwCount_(throwCount) {}
    void act(std::function<void()> complete);                           // once, when the last ball has burst
    bool anySnowdriftMeltdown() const { return anySnowdriftMeltdown_; } // the last act has set a cell free

private:
    void startThrow();
    void throwNext();

    int throwPeriod_;
    double throwCount_;
    int turn_ = 0, ballsToThrow_ = 0;
    bool anySnowdriftMeltdown_ = false;
    std::function<void()> actCallback_;
};

} // namespace hollyfen
