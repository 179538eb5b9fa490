#pragma once

#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

// After every move, the snow on all cells melts by one level. Every few moves, snowballs cover more cells with snow.
class SnowballMachine : public LevelPart {
public:
    // `throwPeriod`: number of moves between two throws.
    // `throwCount`: average number of snowballs in a throw; 2.3 means two snowballs, and sometimes a third one.
    SnowballMachine(int throwPeriod, double throwCount) : throwPeriod_(throwPeriod), throwCount_(throwCount) {}
    // Must be called after each move. Calls `complete` once, when the last snowball has burst.
    void act(std::function<void()> complete);
    // Returns true if the last call of act() has melted all snow on at least one cell.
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
