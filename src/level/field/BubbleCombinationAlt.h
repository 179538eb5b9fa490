#pragma once

#include "level/field/BubbleCombination.h"
#include "level/field/CellGrid.h"

namespace hollyfen {

// The 14 shapes of a match, and the search for a shape at a given cell. A pattern's index is its priority: if two matches
// overlap, the one with the higher priority wins.
class BubbleCombinationAlt {
public:
    static constexpr int PATTERNS_TOTAL = 14;
    static const std::array<BubbleCombinationPattern, PATTERNS_TOTAL> PATTERNS;
    // A search for any match can begin here and end at 0: patterns 0 and 1 are lines of three, and every other pattern contains
    // one of them.
    static constexpr int FAST_SEARCH_START_PRIORITY = 1;

    static std::optional<BubbleCombination> searchForCombination(const BubbleCombinationPattern& pattern, const CellGrid& cells,
                                                                 int x, int y);
    // Only tells whether the pattern matches.
    static bool matches(const BubbleCombinationPattern& pattern, const CellGrid& cells, int x, int y);
};

} // namespace hollyfen
