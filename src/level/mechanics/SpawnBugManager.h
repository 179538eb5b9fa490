#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

#include <vector>

namespace hollyfen {

class BubbleCell;

// Turns vegetables into bugs. It keeps a minimum number of bugs on the field, and adds one more bug after each period of moves.
class SpawnBugManager {
public:
    explicit SpawnBugManager(const LevelData::Supply& quota);
    void updateTurn(int movesUsed);
    // Returns true if it has created any bugs. Bugs that found no free cell are created later.
    bool spawnBug(const std::vector<BubbleCell*>& spawnCells, const std::vector<BubbleCell*>& bugCells);

private:
    IngredientConfiguration bugs_;
    int turn_ = 0;
};

} // namespace hollyfen
