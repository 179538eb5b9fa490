#pragma once

#include "level/boosters/BoosterEffect.h"

namespace hollyfen {

// Base class for the animations of boosters for which the player chooses a cell. The booster takes effect on the field when the
// animation sends COMPLETE.
class ManualBooster : public BoosterEffect {
public:
    BubbleCell* cell() const { return cell_; }
    virtual void applyToCell(BubbleCell* target) {
        cell_ = target;
        markAnimationAsStarted();
    }

protected:
    void finish() {
        reportCompletion();
        markAnimationAsEnded();
        shutDown();
    }

private:
    BubbleCell* cell_ = nullptr;
};

} // namespace hollyfen
