#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks the player to rate the game in the store, or to send feedback by mail.
class RateDialog : public SingleDialog<RateDialog> {
public:
    // The screen may rotate, because the player writes the feedback in the mail program.
    static constexpr bool blockOrientation = false;

protected:
    std::string parseUIClass() const override { return "RateDialog"; }
    void fill() override;
    // The player is asked only once per run, so the window must not get lost.
    bool leavesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    void onCloseTriggeredHandler() override;
};

} // namespace hollyfen
