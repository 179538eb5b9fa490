#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// The locust booster: a grasshopper leaps along the row of the chosen cell. The field clears the row while the grasshopper is
// still moving.
class BoosterLocust : public ManualBooster {
public:
    static rt::Point startOfRow(const BubbleCell& cell); // returns the point half a cell left of the row, in boosterLayer()
    void applyToCell(BubbleCell* target) override;
};

} // namespace hollyfen
