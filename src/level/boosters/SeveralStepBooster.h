#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

class BoosterCursor;

// Base class for boosters for which the player chooses several cells, one with each tap.
class SeveralStepBooster : public ManualBooster {
public:
    enum State { STATE_NOT_READY, STATE_READY_TO_USE, STATE_NEED_DEACTIVATE };

    State currentState() const { return state_; }
    const char* stateName() const {
        constexpr const char* names[] = {"not_ready", "ready_to_use", "need_deactivate"};
        return names[state_];
    }
    bool isBusy() const { return isBusy_; } // true while the booster ignores taps
    virtual void upCursor() = 0;            // moves the cursor in front of everything else
    virtual void chooseNextCell(BubbleCell& cell, BoosterCursor* cursor) = 0;
    virtual void cancel() = 0; // cancels the booster; do not use the object after this call

protected:
    State state_ = STATE_NOT_READY;
    bool isBusy_ = false;
};

} // namespace hollyfen
