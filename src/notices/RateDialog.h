#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks the player to rate the game in the app store, or to send feedback by email.
class RateDialog : public SingleDialog<RateDialog> {
public:
    // The player may rotate the device while writing feedback in the email app.
    static constexpr bool blockOrientation = false;

protected:
    std::string parseUIClass() const override { return "RateDialog"; }
    void fill() override;
    // RateDialogManager calls show() only once per run. A new level must not drop this window.
    bool closesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    void onCloseTriggeredHandler() override;
};

} // namespace hollyfen
