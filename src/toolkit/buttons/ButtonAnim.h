#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A button that slowly changes its shape, so that the player notices it. Attention: `setDisabled(true)` starts this animation,
// and `setDisabled(false)` stops it.
class ButtonAnim : public Button {
public:
    using Button::Button;
    bool tweenIsActive = true; // true if the idle animation runs whenever the button is not pressed
    bool tweenIsAllowed = true;
    void tweenStart();
    void tweenStop(); // stops the idle animation and shows its first pose
    void setDisabled(bool on) override;

protected:
    void parse(LayoutRecordPtr record = {}) override;
    void aniOut() override;
    void aniUp(bool clicks) override;

private:
    void showStartPose();
    double stretchX_ = 0, stretchY_ = 0; // by how much the animation changes the horizontal and vertical scale
    rt::Point startPosition_;
};

} // namespace hollyfen
