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
    void tweenStop();           // stops the idle animation
    void setDisabled(bool isDisabled) override;

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override;
    void aniOut() override;
    void aniUp(bool isClicked) override;

private:
    // The idle animation moves `animatedContent` from the wide shape to the tall shape and back.
    struct ButtonShape {
        double scaleX = 1, scaleY = 1;
        rt::Point position;
    };
    void makeButtonWide();
    ButtonShape tallButtonShape(double wideWidth, double wideHeight) const;
    ButtonShape wideButtonShape_;
    double stretchX_ = 0, stretchY_ = 0; // how much the animation changes the scale, for example 0.04
};

} // namespace hollyfen
