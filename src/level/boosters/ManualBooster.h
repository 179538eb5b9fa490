#pragma once

#include "level/boosters/BoosterActor.h"

namespace hollyfen {

// Base class for boosters that act on a cell. It sends COMPLETE once; only then does the field apply the effect.
class ManualBooster : public BoosterActor {
public:
    BubbleCell* cell() const { return cell_; }
    virtual void applyToCell(BubbleCell* target) {
        cell_ = target;
        beginPlay();
    }

protected:
    void finish() {
        complete();
        endPlay();
        leave();
    }

private:
    BubbleCell* cell_ = nullptr;
};

} // namespace hollyfen
