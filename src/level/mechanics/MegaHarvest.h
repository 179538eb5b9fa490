#pragma once

#include "level/LevelState.h"
#include "level/field/BubbleActionVO.h"

#include <vector>

namespace hollyfen {

// "Hero mode": what is left of moves or time turns into bombs and points, batch after batch, until the level is won.
class MegaHarvest : public LevelPart {
public:
    static constexpr int SECONDS_FOR_BOMB = 5;
    enum Mode { MODE_ADD_EXTRABONUSES = 1, MODE_ADD_BOMBS = 2 };
    static MegaHarvest& getInstance() { return ofLevel<MegaHarvest>(); }
    bool isAllowed() const; // from level 2 on; for two test groups from level 1
    static bool isActive() { return getInstance().megaHarvester; }
    void act(); // begins it, or makes the next batch; nothing while one is under way

    bool megaHarvester = false; // its announcement has left the screen
    Mode harvestMode =
        MODE_ADD_BOMBS; // the other spends nothing: pieces grow in value, and the player goes on. No level selects it

private:
    void announce();
    void addBombs(int count);
    void plantBomb();
    void burnUnit();
    void addExtraValues();
    void raiseValue();
    void endExtraValues();

    bool announced_ = false, planting_ = false;
    std::vector<BallPtr> targets_; // the last one comes next
    int unitsToBurn_ = 0;
};

} // namespace hollyfen
