#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Shows what the wheel has brought; it is the player's already. While one exists, the windows of the queue wait.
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
