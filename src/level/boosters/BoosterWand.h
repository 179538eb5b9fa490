#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// The booster with the code BOOST_PICK: a magic wand strikes one cell.
class BoosterWand : public ManualBooster {
public:
    void applyToCell(BubbleCell* target) override;
};

} // namespace hollyfen
