#pragma once

#include "map/SlideOut.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {

// The slide-out with the switches, behind the settings button. Which ones it has depends on the screen.
class SettingsPanelMobile : public SlideOut {
public:
    void show() override;
    void showReport(); // its button is half transparent while one is being sent
    void resetState() override;
    void addListenerFromBtn() override;

protected:
    std::string parseUIClass() const override;
    int boardWidth() const override { return 126; }
    void firstArrival() override;

private:
    void onMusic();
    void onSound();
    void onMail();
    void onLang();
    void onLangReady();
    void onExit();
    void showSwitches();
    void syncLang();

    Button *btnMusic_ = nullptr, *btnSound_ = nullptr;
    Button *btnMail_ = nullptr, *btnLang_ = nullptr, *btnNotif_ = nullptr, *btnExit_ = nullptr; // none on some screens
};

} // namespace hollyfen
