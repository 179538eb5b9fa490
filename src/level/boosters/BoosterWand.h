#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// The booster BOOST_PICK: a magic wand swings out and strikes one cell.
class BoosterWand : public ManualBooster {
public:
    void applyToCell(BubbleCell* target) override;
};

} // namespace hollyfen
