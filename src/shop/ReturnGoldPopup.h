#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells the player that the server has refunded gold. `Connection` adds the gold to the player's balance without waiting for this
// window. The window uses the queue, because the next window would close a pop-up before the player has read it.
class ReturnGoldPopup : public SingleDialog<ReturnGoldPopup> {
public:
    void show() override; // adds `Connection::refundMoneyAmount` to the amount shown

protected:
    std::string parseUIClass() const override { return "ReturnGoldPopup"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; }

private:
    std::int64_t amount_ = 0;
};

} // namespace hollyfen
