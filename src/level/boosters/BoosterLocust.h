#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// Leaps along the row of its cell. The row goes while it is still on its way.
class BoosterLocust : public ManualBooster {
public:
    static rt::Point startOfRow(const BubbleCell& cell); // half a cell left of the field, on the screen
    void applyToCell(BubbleCell* target) override;
};

} // namespace hollyfen
