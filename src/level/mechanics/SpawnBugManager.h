#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

#include <vector>

namespace hollyfen {

class BubbleCell;

// Turns vegetables into bugs, so that there is always a minimum number of bugs on the field. In addition, a new bug appears every
// few moves.
class SpawnBugManager {
public:
    explicit SpawnBugManager(const LevelData::PieceSupply& quota);
    void updateTurn(int movesUsed);
    bool spawnBug(const std::vector<BubbleCell*>& spawnCells, const std::vector<BubbleCell*>& bugCells);

private:
    IngredientConfiguration bugQuota_;
    int turn_ = 0;
};

} // namespace hollyfen
