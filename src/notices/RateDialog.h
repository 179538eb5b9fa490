#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks the player to rate the game in the app store, or to send feedback by email.
class RateDialog : public SingleDialog<RateDialog> {
public:
    // The screen may be rotated while this window is open, because the player may switch to the email app to write feedback.
    static constexpr bool blockOrientation = false;

protected:
    std::string parseUIClass() const override { return "RateDialog"; }
    void fill() override;
    // If the game changes from the map to a level before the window has appeared, the window must still appear later, because
    // RateDialogManager calls show() only once per run.
    bool leavesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    void onCloseTriggeredHandler() override;
};

} // namespace hollyfen
