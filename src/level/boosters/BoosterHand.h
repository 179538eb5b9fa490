#pragma once

#include "level/boosters/ManualBooster.h"

#include <memory>

namespace hollyfen {

// Not built yet.
class BoosterHand : public ManualBooster {
public:
    static inline std::shared_ptr<BoosterHand> readyBooster; // both taps are done
    BubbleCell* firstCell = nullptr;
    BubbleCell* secondCell = nullptr;
};

} // namespace hollyfen
