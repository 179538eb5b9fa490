#pragma once

#include "base/OwnedCallback.h"
#include "toolkit/windows/BasePopUp.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class BubbleMain;

// The bank: the window that sells packs of gold for real money. It lists only packs for which the store has reported a price.
class BuySeedsPopup : public SingletonDialog<BuySeedsPopup, BasePopUp> {
public:
    void show() override;
    void showWithCallback(OwnedCallback<> closed); // calls `closed` when the window has closed
    static void buySeedsCallBack();                // must be called after the game has credited gold that the player has bought
    void destruct() override;

protected:
    std::string parseUIClass() const override;
    void onCreated() override;
    void fillLayout() override;
    void onShow() override;
    void onShowCompleteHandler() override;

private:
    void layOutPacks(const std::vector<rt::Value>& packs);
    void buy(const rt::Value& pack);
    static void onGoldCredited();

    OwnedCallback<> onClosed_;
    rt::Weak<BubbleMain> pausedLevel_; // the level whose countdown is paused until this window closes
};

} // namespace hollyfen
