#pragma once

#include "level/LevelState.h"
#include "level/field/BubbleActionVO.h"

#include <vector>

namespace hollyfen {

// "Hero mode": what is left of moves or time turns into bombs and points, batch after batch, until the level is won.
class MegaHarvest : public LevelPart {
public:
    static constexpr int SECONDS_FOR_BOMB = 5;
    static MegaHarvest& getInstance() { return ofLevel<MegaHarvest>(); }
    bool isAllowed() const; // from level 2 on; for two test groups from level 1
    static bool isActive() { return getInstance().megaHarvester; }
    void act(); // begins it, or makes the next batch; nothing while one is under way

    bool megaHarvester = false; // its announcement has left the screen

private:
    void announce();
    void addBombs(int count);
    void plantBomb();
    void burnUnit();

    bool announced_ = false, planting_ = false;
    std::vector<BallPtr> targets_; // the last one comes next
    int unitsToBurn_ = 0;
};

} // namespace hollyfen
