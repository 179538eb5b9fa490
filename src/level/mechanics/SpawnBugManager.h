#pragma once

#include "data/LevelData.h"

#include <vector>

namespace hollyfen {

class BubbleCell;

// Not built yet.
class SpawnBugManager {
public:
    explicit SpawnBugManager(const LevelData::Supply&) {}
    void updateTurn(int) {} // moves made
    bool spawnBug(const std::vector<BubbleCell*>&, const std::vector<BubbleCell*>&) {
        return false;
    } // spawn cells, cells with a bug
};

} // namespace hollyfen
