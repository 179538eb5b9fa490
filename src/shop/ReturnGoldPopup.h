#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells the player that the server has refunded gold. The class `Connection` adds the gold to the player's balance immediately,
// without waiting for this window. The window is not a pop-up, because a pop-up closes as soon as another window appears, and the
// player might not have read the message yet.
class ReturnGoldPopup : public SingleDialog<ReturnGoldPopup> {
public:
    void show() override; // adds `Connection::refundMoneyAmount` to the amount that the window shows

protected:
    std::string parseUIClass() const override { return "ReturnGoldPopup"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; }

private:
    std::int64_t amount_ = 0;
};

} // namespace hollyfen
