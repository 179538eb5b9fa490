#pragma once

#include "level/field/BubbleCombination.h"
#include "level/field/CellGrid.h"

namespace hollyfen {

// The 14 patterns that count as a match, and the search for a pattern at a given cell. The index of a pattern is its priority: if
// two matches overlap, only the match with the higher priority counts.
class BubbleCombinationAlt {
public:
    static constexpr int PATTERNS_TOTAL = 14;
    static const std::array<BubbleCombinationPattern, PATTERNS_TOTAL> PATTERNS;
    // The patterns with the priorities 1 and 0 are the two lines of three. Every other pattern contains a line of three. So it is
    // enough to search for these two patterns to find out whether there is any match.
    static constexpr int FAST_SEARCH_START_PRIORITY = 1;

    static std::optional<BubbleCombination> searchForCombination(const BubbleCombinationPattern& pattern, const CellGrid& cells,
                                                                 int x, int y);
    // Returns true if the pattern matches at this cell. Faster than searchForCombination().
    static bool matches(const BubbleCombinationPattern& pattern, const CellGrid& cells, int x, int y);
};

} // namespace hollyfen
