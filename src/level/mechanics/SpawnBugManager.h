#pragma once

#include "data/LevelData.h"
#include "level/mechanics/IngredientConfiguration.h"

#include <vector>

namespace hollyfen {

class BubbleCell;

// Turns vegetables into bugs: every few moves, and whenever there are too few bugs.
class SpawnBugManager {
public:
    explicit SpawnBugManager(const LevelData::Supply& quota);
    void updateTurn(int movesUsed);
    // Creates the bugs that are due in `spawnCells`. Returns true if any bug was created.
    // `bugCells`: the cells that already contain bugs.
    bool spawnBug(const std::vector<BubbleCell*>& spawnCells, const std::vector<BubbleCell*>& bugCells);

private:
    IngredientConfiguration bugs_;
    int turn_ = 0;
};

} // namespace hollyfen
