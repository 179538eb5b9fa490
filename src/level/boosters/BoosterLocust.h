#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// A grasshopper leaps along the row of the cell. The field clears the row while the grasshopper is still moving.
class BoosterLocust : public ManualBooster {
public:
    static rt::Point startOfRow(const BubbleCell& cell); // the point half a cell left of the field, in boosterLayer()
    void applyToCell(BubbleCell* target) override;
};

} // namespace hollyfen
