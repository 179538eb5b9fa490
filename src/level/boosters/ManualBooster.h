#pragma once

#include "level/animations/Effect.h"
#include "runtime/anim/Timers.h"

namespace hollyfen {

class BubbleCell;

// The actor of a booster that acts on a cell. It sends COMPLETE once, when its animation has ended; only then does the field
// apply the effect. Not built yet.
class ManualBooster : public Effect {
public:
    static inline bool boosterPlay = false; // one acts on the field
    BubbleCell* cell = nullptr;
    virtual void applyToCell(BubbleCell& target) {
        cell = &target;
        rt::timers().after(300, this, [this] { completeAndLeave(); });
    }
};

} // namespace hollyfen
