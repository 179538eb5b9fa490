#pragma once

#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

#include <functional>

namespace hollyfen {

// A board with buttons that comes up behind a round button of a screen, and goes when a touch ends outside it. That screen places
// it, opens it and closes it.
class SlideOut : public Container {
public:
    bool panelShown = false; // from the end of the opening slide to the start of the closing one
    bool busy = false;       // slides

    virtual void show();
    void hide();
    void toggle() { visible() ? hide() : show(); }
    virtual void resetState(); // closed, without a slide
    // `scale`: that of the button. A board for which the screen is too low gets smaller still.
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

    rt::SpritePtr board_; // what slides
};

} // namespace hollyfen
