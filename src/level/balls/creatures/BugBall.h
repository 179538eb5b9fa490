#pragma once

#include "level/balls/BaseBall.h"

#include <vector>

namespace hollyfen {

class BubbleCell;

// A vegetable with a bug that climbs out of the field. Not built yet.
class BugBall : public BaseBall {
public:
    static constexpr int TRANSFORM_STATE = 2, FLY_STATE = 3, TRANSFORM_STATE_TO_IDLE = 4; // what it asks its picture for
    explicit BugBall(int vegetable) { type = vegetable; }
    void levelUp() { ++age_; } // a turn older; at age 0 it does nothing
    void up(const std::vector<BubbleCell*>&, std::function<void()>) {}

private:
    int age_ = 0;
};

} // namespace hollyfen
