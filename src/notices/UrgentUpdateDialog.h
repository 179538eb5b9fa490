#pragma once

#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Tells the player that the servers no longer support this version of the game. The player cannot close this window.
class UrgentUpdateDialog : public SingletonDialog<UrgentUpdateDialog, BasePopUp> {
public:
    static inline bool needUpdate = false;

    void showDialog();
    void hide() override {}

protected:
    std::string parseUIClass() const override { return "UrgentUpdateDialog"; }
    void fillLayout() override;
    bool closesWithScreen() const override { return false; }
    void onShow() override;
    void onResize() override;
    void onCloseTriggeredHandler() override {}

private:
    void fitDarkCoverToScreen();

    rt::Weak<rt::Quad> darkCover_;
};

} // namespace hollyfen
