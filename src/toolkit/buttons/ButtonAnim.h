#pragma once

#include "toolkit/buttons/Button.h"

namespace hollyfen {

// A button that breathes while it is idle, to draw the eye. It stops when it is enabled explicitly.
class ButtonAnim : public Button {
public:
    using Button::Button;
    bool tweenIsActive = true; // breathes, or goes on with it after a press
    bool tweenIsAllowed = true;
    void tweenStart();
    void tweenStop(); // leaves the picture as the breath begins
    void setDisabled(bool on) override;

protected:
    void parse(ParseRecordPtr record = {}) override;
    void aniOut() override;
    void aniUp(bool clicks) override;

private:
    void takeStartPose();
    double fx_ = 0, fy_ = 0; // swing
    rt::Point start_;
};

} // namespace hollyfen
