#pragma once

#include "level/boosters/SeveralStepBooster.h"
#include "level/field/BubbleActionVO.h"
#include "runtime/anim/FrameClip.h"
#include "runtime/display/Touch.h"

namespace hollyfen {

// The first tap grabs a piece, a copy of it follows the finger, and the second tap drops it; then the field exchanges the two
// cells' contents.
class BoosterHand : public SeveralStepBooster {
public:
    static constexpr double SCALE_BOOSTER = 0.75 / 0.95, SCALE_BOOSTER_ON_GRAB = 0.8;
    static constexpr double TIME_GRAB = 0.2, TIME_HIDE = 0.3; // seconds
    static constexpr double SCALE_BALL_DOWN = 0.6, SCALE_BALL_UP = 1.2;

    static rt::Weak<BoosterHand>& readyBooster(); // both taps are done; the field takes it from here
    BubbleCell* firstCell() const { return first_; }
    BubbleCell* secondCell() const { return second_; }

    void step(BubbleCell& cell, BoosterCursor* cursor) override;
    void applyToCell(BubbleCell* target) override; // onto the second cell, whatever is given
    void upCursor() override;
    void clean() override { leave(); }

protected:
    void onLeave() override;

private:
    void grab();
    void lift(const BallPtr& piece);
    void hold();
    void follow(rt::TouchEvent& event);

    BubbleCell *first_ = nullptr, *second_ = nullptr;
    const BubbleCell* snapped_ = nullptr; // under the finger
    rt::SpritePtr holder_;                // of hand and copy
    std::shared_ptr<rt::FrameClip> hand_;
    std::shared_ptr<rt::Tween> glide_;
    BallPtr copy_;
};

} // namespace hollyfen
