#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells guests who have never logged in why they should. When its button is pressed, the window closes and the login starts.
class PopupFbConnection : public SingleDialog<PopupFbConnection> {
public:
    void show() override; // closes at once while the tutorial is open
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "PopupFbConnection"; }
    void fill() override;
    // If the player opens the window while leaving a lost level, it appears on the next screen.
    bool leavesWithScreen() const override { return false; }
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    bool holdsSpinner_ = false; // true from the button press until the login starts
};

} // namespace hollyfen
