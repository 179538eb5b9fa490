#pragma once

#include "level/field/BubbleCombination.h"
#include "level/field/CellGrid.h"

namespace hollyfen {

// The 14 patterns that count as a match. The index of a pattern is its priority: of two overlapping matches, only the match with
// the higher priority counts.
class BubbleCombinationAlt {
public:
    static constexpr int PATTERNS_TOTAL = 14;
    static const std::array<BubbleCombinationPattern, PATTERNS_TOTAL> PATTERNS;
    // To find out whether there is any match, search only for the patterns 1 and 0. They are the lines of three, which every
    // other pattern contains.
    static constexpr int FAST_SEARCH_START_PRIORITY = 1;

    static std::optional<BubbleCombination> searchForCombination(const BubbleCombinationPattern& pattern, const CellGrid& cells,
                                                                 int x, int y);
    // Returns true if the pattern matches at this cell. Faster than searchForCombination().
    static bool matches(const BubbleCombinationPattern& pattern, const CellGrid& cells, int x, int y);
};

} // namespace hollyfen
