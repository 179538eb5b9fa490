#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// The pick: a wand swings out and strikes one cell.
class BoosterWand : public ManualBooster {
public:
    void applyToCell(BubbleCell* target) override;
};

} // namespace hollyfen
