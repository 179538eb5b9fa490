#pragma once

#include <vector>

namespace hollyfen {

// Not built yet.
class Map {
public:
    // Stars of a score: 0 without one, else 1 to 3.
    static int getStar(int score, const std::vector<int>& targets) {
        if (score == 0 || targets.size() < 3) return 0;
        return score > targets[2] ? 3 : score > targets[1] ? 2 : 1;
    }
};

} // namespace hollyfen
