#pragma once

#include "level/animations/Effect.h"
#include "level/field/BubbleActionVO.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"

#include <functional>
#include <optional>
#include <vector>

namespace hollyfen {

class BubbleCell;
class BubbleField;

using Positions = std::vector<BubblePosition>;

// Base class for the animations of special pieces. An animation claims the pieces that it will move, shows the effect, and sends
// COMPLETE exactly once, when the field may change. The animator waits for this event. The animation itself does not collect or
// change any pieces. Create it with makeAnimation.
class SuperPowerAnimation : public Effect {
public:
    // `affected`: the cells whose pieces may be claimed; without a value, defineVulnerableItems() is not called.
    SuperPowerAnimation(BubbleCell& epicentre, std::optional<Positions> affected);
    void claim(); // claims the pieces that defineVulnerableItems() selects

protected:
    virtual void defineVulnerableItems(); // claims plain vegetables that are not claimed yet
    void claimWhere(const std::function<bool(const BaseBall&)>& wanted);
    bool hasClaimed(const BallPtr& piece) const;
    static rt::Clock& animationClock() { return rt::clock(); }

    BubbleCell& epicentre_;
    BubbleField& fieldContainer_; // also the parent of the pieces
    std::optional<Positions> affectedCells_;
    std::vector<BallPtr> vulnerableItems_;
};

template <class T, class... Args>
std::shared_ptr<T> makeAnimation(Args&&... args) {
    auto animation = makePart<T>(std::forward<Args>(args)...);
    animation->claim();
    return animation;
}

} // namespace hollyfen
