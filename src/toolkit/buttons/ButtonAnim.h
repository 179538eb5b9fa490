#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A button that slowly changes its shape, so that the player notices it. Attention: `setDisabled(true)` starts this animation,
// and `setDisabled(false)` stops it.
class ButtonAnim : public Button {
public:
    using Button::Button;
    bool tweenIsActive = true;  // true if the idle animation runs whenever the button is not pressed
    bool tweenIsAllowed = true; // false: tweenStart() does nothing
    void tweenStart();          // starts the idle animation
    void tweenStop();           // stops the idle animation and shows its first pose
    void setDisabled(bool isDisabled) override;

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override;
    void aniOut() override;
    void aniUp(bool isClicked) override;

private:
    void showStartPose();
    // The idle animation changes the horizontal scale between 1 + stretchX_ and 1 - stretchX_, and the vertical scale between
    // 1 - stretchY_ and 1 + stretchY_.
    double stretchX_ = 0, stretchY_ = 0;
    rt::Point startPosition_; // position of `animatedHolder` when the animation starts
};

} // namespace hollyfen
