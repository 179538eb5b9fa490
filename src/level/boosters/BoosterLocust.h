#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// The locust booster: a grasshopper leaps along a row while the field clears this row.
class BoosterLocust : public ManualBooster {
public:
    // Returns the point half a cell to the left of the cell's row, as a position in boosterLayer().
    static rt::Point startOfRow(const BubbleCell& cell);
    void applyToCell(BubbleCell* target) override;
};

} // namespace hollyfen
