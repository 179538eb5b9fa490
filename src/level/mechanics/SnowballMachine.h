#pragma once

#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

// After every move, all snow melts by one level. Every few moves, snowballs cover more cells with snow, one after the other.
class SnowballMachine : public LevelPart {
public:
    // `throwCount`: number of snowballs in each throw. Its fraction is the probability of one more snowball.
    SnowballMachine(int throwPeriod, double throwCount) : throwPeriod_(throwPeriod), throwCount_(throwCount) {}
    void act(std::function<void()> complete); // calls `complete` once, when the last snowball has burst
    // True if the snow on a cell has melted completely in the last act().
    bool anySnowdriftMeltdown() const { return anySnowdriftMeltdown_; }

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
