#pragma once

#include "level/field/BubbleActionVO.h"
#include "runtime/data/Owner.h"

#include <vector>

namespace hollyfen {

// "Hero mode": what is left of moves or time turns into bombs and points, batch after batch, until the level is won.
class MegaHarvest {
public:
    static constexpr int SECONDS_FOR_BOMB = 5;
    static MegaHarvest& getInstance();
    bool isAllowed() const; // from level 2 on; for two test groups from level 1
    static bool isActive(); // BubbleMain::megaHarvester
    void act();             // begins it, or makes the next batch; nothing while one is under way

private:
    void announce();
    void addBombs(int count);
    void plantBomb();
    void burnUnit();

    // Both name their level, so the next one starts with none of it.
    rt::OwnerRef announced_, planting_;
    std::vector<BallPtr> targets_; // the last one comes next
    int unitsToBurn_ = 0;
};

} // namespace hollyfen
