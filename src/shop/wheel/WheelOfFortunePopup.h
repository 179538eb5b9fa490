#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// A pop-up that shows the prize that the player has won at the wheel of fortune. The server has already credited the prize. While
// the pop-up exists, queued windows have to wait.
class WheelOfFortunePopup : public SingleDialog<WheelOfFortunePopup, BasePopUp> {
public:
    void showPrize(const WheelOfFortuneManager::Prize& prize);

protected:
    std::string parseUIClass() const override { return "WheelOfFortunePopup"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; }
    void onShow() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    WheelOfFortuneManager::Prize prize_;
};

} // namespace hollyfen
