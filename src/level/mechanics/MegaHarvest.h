#pragma once

#include "level/LevelState.h"
#include "level/field/BubbleActionVO.h"

#include <vector>

namespace hollyfen {

// "Hero mode" at the end of a level: the remaining moves or time are turned into bombs and points, batch after batch, until none
// are left and the level is won.
class MegaHarvest : public LevelPart {
public:
    static constexpr int SECONDS_FOR_BOMB = 5;
    enum Mode { MODE_ADD_EXTRABONUSES = 1, MODE_ADD_BOMBS = 2 };
    static MegaHarvest& getInstance() { return ofLevel<MegaHarvest>(); }
    bool isAllowed() const; // from level 2 on; for two test groups from level 1
    static bool isActive() { return getInstance().megaHarvester; }
    void act(); // starts hero mode or the next batch; does nothing while a batch is being created

    bool megaHarvester = false; // true if hero mode has started and its announcement has disappeared
    // MODE_ADD_EXTRABONUSES uses up no moves or time: some pieces grow in value, and the player continues. No level selects this
    // mode.
    Mode harvestMode = MODE_ADD_BOMBS;

private:
    void announce();
    void addBombs(int count);
    void plantBomb();
    void burnUnit();
    void addExtraValues();
    void raiseValue();
    void endExtraValues();

    bool announced_ = false, planting_ = false;
    std::vector<BallPtr> targets_; // pieces that will be changed, from last to first
    int unitsToBurn_ = 0;
};

} // namespace hollyfen
