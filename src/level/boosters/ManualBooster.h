#pragma once

#include "level/boosters/BoosterActor.h"

namespace hollyfen {

// Base class for the animations of boosters for which the player chooses a cell. The booster takes effect on the field when the
// animation sends COMPLETE.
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
        endPart();
    }

private:
    BubbleCell* cell_ = nullptr;
};

} // namespace hollyfen
