#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells of gold that the server has given back. It is the player's already. It waits in the queue, because any window that
// came after a pop-up would close that unread.
class ReturnGoldPopup : public SingleDialog<ReturnGoldPopup> {
public:
    void show() override; // with the amount that `Connection` holds now

protected:
    std::string parseUIClass() const override { return "ReturnGoldPopup"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; }

private:
    std::int64_t amount_ = 0;
};

} // namespace hollyfen
