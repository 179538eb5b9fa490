#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells a guest what the advantages of a login to Facebook are. Only shown if nobody has logged in on this device before. When
// the player presses the login button, the window closes, and then the login starts.
class PopupFbConnection : public SingleDialog<PopupFbConnection> {
public:
    void show() override; // disposes the window instead if a tutorial is open
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "PopupFbConnection"; }
    void fill() override;
    // The window stays open when the screen changes, because the player can open it while leaving a lost level.
    bool leavesWithScreen() const override { return false; }
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    // True while this window shows the loading spinner: from the tap on the login button until the login starts.
    bool holdsSpinner_ = false;
};

} // namespace hollyfen
