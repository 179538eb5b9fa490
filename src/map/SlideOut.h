#pragma once

#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

#include <functional>

namespace hollyfen {

// A panel with buttons that slides up from behind a round button. It closes when a touch ends outside it. The screen that has the
// round button places, opens and closes the panel.
class SlideOut : public Container {
public:
    bool panelShown = false; // true from the end of the opening animation to the start of the closing one
    bool busy = false;       // true during either animation

    virtual void show();
    void hide();
    void toggle() { visible() ? hide() : show(); }
    virtual void resetState(); // closes the panel without animation
    // `scale` is the button's scale. The panel gets the same scale, or a smaller one if it would not fit above the button.
    void placeBehind(const rt::DisplayObject& button, double buttonWidth, double scale = 1);
    virtual void addListenerFromBtn() = 0;
    void removeListenerFromBtn();

protected:
    void created() override;
    rt::Sprite& parseContainer() override;
    virtual int boardWidth() const = 0;
    virtual void firstArrival();

private:
    void slideTo(double y, std::function<void()> atEnd);
    void onStageTouch(rt::TouchEvent& event);

    rt::SpritePtr board_; // the part that slides
};

} // namespace hollyfen
