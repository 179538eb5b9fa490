#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Asks the player to rate the game in the app store, or to send feedback by email.
class RateDialog : public SingletonDialog<RateDialog> {
public:
    // False: the screen can be rotated while this window is open. The player may switch to the email app to write feedback, and
    // turn the device there.
    static constexpr bool blockOrientation = false;

protected:
    std::string parseUIClass() const override { return "RateDialog"; }
    void fillLayout() override;
    // If a level begins while this window is still waiting to appear, do not discard the window. RateDialogManager calls show()
    // only once per run.
    bool closesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    void onCloseTriggeredHandler() override;
};

} // namespace hollyfen
