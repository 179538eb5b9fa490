#pragma once

#include "shop/wheel/WheelOfFortuneManager.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Shows the prize that the player has won at the wheel of fortune. Queued windows wait until this pop-up has closed.
class WheelOfFortunePopup : public SingletonDialog<WheelOfFortunePopup, BasePopUp> {
public:
    void showPrize(const WheelOfFortuneManager::Prize& prize);

protected:
    std::string parseUIClass() const override { return "WheelOfFortunePopup"; }
    void fillLayout() override;
    bool closesWithScreen() const override { return false; }
    void onShow() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    WheelOfFortuneManager::Prize prize_;
};

} // namespace hollyfen
