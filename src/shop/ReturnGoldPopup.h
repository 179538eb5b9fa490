#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Tells the player that the server has refunded gold. Not derived from BasePopUp, because a BasePopUp closes as soon as another
// window opens.
class ReturnGoldPopup : public SingletonDialog<ReturnGoldPopup> {
public:
    // Adds `Connection::refundMoneyAmount` to the amount that the window shows. Does not credit the gold; `Connection` does this.
    void show() override;

protected:
    std::string parseUIClass() const override { return "ReturnGoldPopup"; }
    void fillLayout() override;
    bool closesWithScreen() const override { return false; }

private:
    std::int64_t refundedGold_ = 0;
};

} // namespace hollyfen
