#pragma once

#include "map/SlideOutPanel.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {

// The slide-out panel of the settings button. Its buttons are different in the main menu, on the map and in a level.
class SettingsPanelMobile : public SlideOutPanel {
public:
    void show() override;
    void updateReportButton(); // makes the report button half transparent while a report is being sent
    void resetState() override;
    void addListenerFromBtn() override;

protected:
    std::string parseUIClass() const override;
    int slidingPartWidth() const override { return 126; }
    void onFirstAddedToStage() override;

private:
    void toggleMusic();
    void toggleSound();
    void onSendReport();
    void onLang();
    void onLangReady();
    void onExit();
    void updateSoundButtons();
    void updateLangButton();

    Button *btnMusic_ = nullptr, *btnSound_ = nullptr;
    // These buttons exist only on some screens; on the other screens, the pointers are null.
    Button *btnMail_ = nullptr, *btnLang_ = nullptr, *btnNotif_ = nullptr, *btnExit_ = nullptr;
};

} // namespace hollyfen
