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

// What a special piece's power looks like. It claims the pieces that it will move, shows the effect and sends COMPLETE exactly
// once, when the field may change: the animator waits for that. It collects and changes nothing itself. Made by makeAnimation.
class SuperPowerAnimation : public Effect {
public:
    // Without positions (an empty list is one) nothing is claimed.
    SuperPowerAnimation(BubbleCell& epicentre, std::optional<Positions> affected);
    void claim(); // the vulnerable pieces, by the rules of the concrete class

protected:
    virtual void defineVulnerableItems(); // plain vegetables that nobody has claimed yet
    void claimWhere(const std::function<bool(const BaseBall&)>& wanted);
    bool hasClaimed(const BallPtr& piece) const;
    static rt::Clock& animationClock() { return rt::clock(); }

    BubbleCell& epicentre_;
    BubbleField& fieldContainer_; // also the layer of the pieces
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
