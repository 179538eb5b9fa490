#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

class BoosterCursor;

// A booster that gathers its cells tap by tap before the field applies it.
class SeveralStepBooster : public ManualBooster {
public:
    enum State { STATE_NOT_READY, STATE_READY_TO_USE, STATE_NEED_DEACTIVATE };

    State currentState() const { return state_; }
    const char* stateName() const {
        constexpr const char* names[] = {"not_ready", "ready_to_use", "need_deactivate"};
        return names[state_];
    }
    bool busy() const { return busy_; } // takes no tap now
    virtual void upCursor() = 0;        // above everything else
    virtual void step(BubbleCell& cell, BoosterCursor* cursor) = 0;
    virtual void clean() = 0; // undoes everything; it is not used again

protected:
    State state_ = STATE_NOT_READY;
    bool busy_ = false;
};

} // namespace hollyfen
