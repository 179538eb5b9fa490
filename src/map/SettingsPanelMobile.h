#pragma once

#include "runtime/display/Touch.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {

// The slide-out with the switches: it comes up behind the settings button of a screen and goes when a touch ends outside it.
// Which switches it has depends on the screen that is up when it is made; that screen places it, opens it and closes it.
class SettingsPanelMobile : public Container {
public:
    bool panelShown = false;   // from the end of the opening slide to the start of the closing one
    bool busy = false;         // slides
    bool gameMod = false;      // shown by a level
    Button* btnMail = nullptr; // the report; half transparent while one is being sent

    void show();
    void hide();
    void resetState(); // closed, without a slide
    void addListenerFromBtn();
    void removeListenerFromBtn();

protected:
    void created() override;
    std::string parseUIClass() const override;
    rt::Sprite& parseContainer() override;

private:
    void firstArrival();
    void slideTo(double y, std::function<void()> atEnd);
    void onStageTouch(rt::TouchEvent& event);
    void onMusic();
    void onSound();
    void onMail();
    void onLang();
    void onLangReady();
    void onExit();
    void showSwitches();
    void syncLang();

    rt::SpritePtr board_; // what slides
    Button *btnMusic_ = nullptr, *btnSound_ = nullptr;
    Button *btnLang_ = nullptr, *btnNotif_ = nullptr, *btnExit_ = nullptr; // none on some screens
    bool arrived_ = false;
};

} // namespace hollyfen
