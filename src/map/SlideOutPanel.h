#pragma once

#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

#include <functional>

namespace hollyfen {

// A panel with buttons that slides up from behind a round button. Closes when the player touches the screen outside the panel.
class SlideOutPanel : public Container {
public:
    bool panelShown = false; // true while the panel is fully open
    bool isSliding = false;

    virtual void show();
    void hide();
    void toggle() { isVisible() ? hide() : show(); } // must be called when the player taps the round button
    virtual void resetState();                       // closes the panel without animation
    // Places the panel behind the round button. If the panel would not fit on the screen, `scale` is reduced.
    void placeBehind(const rt::DisplayObject& button, double buttonWidth, double scale = 1);
    virtual void addListenerFromBtn() = 0;
    void removeListenerFromBtn();

protected:
    void onCreated() override;
    rt::Sprite& parseContainer() override;
    virtual int slidingPartWidth() const = 0;
    virtual void onFirstAddedToStage();

private:
    void slideTo(double y, std::function<void()> atEnd);
    void onStageTouch(rt::TouchEvent& event);

    rt::SpritePtr slidingPart_; // the part of the panel that slides up; it contains the buttons
};

} // namespace hollyfen
