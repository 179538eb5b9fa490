#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// The locust booster: a grasshopper leaps along the row of the chosen cell. The field clears the row while the grasshopper is
// still moving.
class BoosterLocust : public ManualBooster {
public:
    // Returns the point half a cell to the left of the cell's row, as a position in boosterLayer().
    static rt::Point startOfRow(const BubbleCell& cell);
    void applyToCell(BubbleCell* target) override;
};

} // namespace hollyfen
