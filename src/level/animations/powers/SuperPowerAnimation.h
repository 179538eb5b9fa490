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

// Base class for the animations of special pieces. Create them with makeAnimation(). It also claims the pieces that the animation
// moves, so that no other animation moves them.
class SuperPowerAnimation : public Effect {
public:
    // `affected`: the cells that the power reaches. If it is std::nullopt, the animation claims no pieces.
    SuperPowerAnimation(BubbleCell& epicentre, std::optional<Positions> affected);
    void claim(); // claims the pieces that this animation will move; called by makeAnimation()

protected:
    // Selects the pieces to claim, by calling claimWhere(). The base class selects plain vegetables.
    virtual void defineVulnerableItems();
    // Claims the affected pieces for which `wanted` returns true, except pieces that another animation has already claimed.
    void claimWhere(const std::function<bool(const BaseBall&)>& wanted);
    bool hasClaimed(const BallPtr& piece) const;
    static rt::Clock& animationClock() { return rt::clock(); }

    BubbleCell& epicentre_;
    BubbleField& fieldContainer_; // the field, which contains the pieces as display objects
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
