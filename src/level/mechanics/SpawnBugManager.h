#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

#include <vector>

namespace hollyfen {

class BubbleCell;

// Turns vegetables into bugs: as many as the least number lacks, and one more for each period of moves.
class SpawnBugManager {
public:
    explicit SpawnBugManager(const LevelData::Supply& quota);
    void updateTurn(int movesUsed);
    // True when it has made any. What finds no cell stays due.
    bool spawnBug(const std::vector<BubbleCell*>& spawnCells, const std::vector<BubbleCell*>& bugCells);

private:
    IngredientConfiguration bugs_;
    int turn_ = 0;
};

} // namespace hollyfen
