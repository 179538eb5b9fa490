#pragma once

#include "level/field/BubbleCombination.h"
#include "level/field/CellGrid.h"

namespace hollyfen {

// The patterns that count as a match. If two matches overlap, the higher index counts.
class BubbleCombinationAlt {
public:
    static constexpr int PATTERNS_TOTAL = 14;
    static const std::array<BubbleCombinationPattern, PATTERNS_TOTAL> PATTERNS;
    // To check for any match, search patterns 1 and 0: all other patterns contain them.
    static constexpr int FAST_SEARCH_START_PRIORITY = 1;

    static std::optional<BubbleCombination> searchForCombination(const BubbleCombinationPattern& pattern, const CellGrid& cells,
                                                                 int x, int y);
    // Returns true if the pattern matches at this cell. Faster than searchForCombination().
    static bool matches(const BubbleCombinationPattern& pattern, const CellGrid& cells, int x, int y);
};

} // namespace hollyfen
