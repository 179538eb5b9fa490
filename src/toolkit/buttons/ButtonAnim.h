#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A button that slowly changes its shape while it is idle, to attract attention. `setDisabled(false)` stops this animation, and
// `setDisabled(true)` starts it again.
class ButtonAnim : public Button {
public:
    using Button::Button;
    bool tweenIsActive = true; // true if the idle animation is running, or will continue after a press
    bool tweenIsAllowed = true;
    void tweenStart();
    void tweenStop(); // leaves the picture in the animation's first pose
    void setDisabled(bool on) override;

protected:
    void parse(ParseRecordPtr record = {}) override;
    void aniOut() override;
    void aniUp(bool clicks) override;

private:
    void takeStartPose();
    double fx_ = 0, fy_ = 0; // largest change of the scale during the animation
    rt::Point start_;
};

} // namespace hollyfen
