#pragma once

#include "level/field/BubbleCombination.h"
#include "level/field/CellGrid.h"

namespace hollyfen {

// The 14 shapes and the test whether one lies at a place. A pattern's index is its priority.
class BubbleCombinationAlt {
public:
    static constexpr int PATTERNS_TOTAL = 14;
    static const std::array<BubbleCombinationPattern, PATTERNS_TOTAL> PATTERNS;
    static constexpr int FAST_SEARCH_START_PRIORITY = 1; // the two lines of three, which every other shape contains

    static std::optional<BubbleCombination> searchForCombination(const BubbleCombinationPattern& pattern, const CellGrid& cells,
                                                                 int x, int y);
    // The same test without the record.
    static bool matches(const BubbleCombinationPattern& pattern, const CellGrid& cells, int x, int y);
};

} // namespace hollyfen
