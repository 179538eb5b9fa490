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

// Base class for the animations of special pieces. Create them with makeAnimation(). This function also reserves ("claims") the
// pieces, so that only one animation moves each piece.
class SuperPowerAnimation : public Effect {
public:
    // `affected`: the cells that the special piece affects; std::nullopt: reservePieces() does nothing.
    SuperPowerAnimation(BubbleCell& epicentre, std::optional<Positions> affected);
    void reservePieces(); // called by makeAnimation()

protected:
    // Calls reservePiecesWhere() to choose the pieces that this animation will move. The base class chooses plain vegetables.
    virtual void defineVulnerableItems();
    // Reserves the pieces in `affectedCells_` for which `wanted` returns true, except pieces that another animation has already
    // reserved.
    void reservePiecesWhere(const std::function<bool(const BaseBall&)>& wanted);
    bool mayMove(const BallPtr& piece) const; // true if this animation has reserved the piece
    static rt::Clock& animationClock() { return rt::clock(); }

    BubbleCell& epicentre_;
    BubbleField& fieldContainer_; // the field, which contains the pieces as display objects
    std::optional<Positions> affectedCells_;
    std::vector<BallPtr> vulnerableItems_; // the pieces that this animation has reserved
};

template <class T, class... Args>
std::shared_ptr<T> makeAnimation(Args&&... args) {
    auto animation = makeLevelPart<T>(std::forward<Args>(args)...);
    animation->reservePieces();
    return animation;
}

} // namespace hollyfen
