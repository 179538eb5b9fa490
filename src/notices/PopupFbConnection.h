#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Tells a guest the advantages of a login to Facebook. Only shown if nobody has logged in to Facebook on this device before.
class PopupFbConnection : public SingletonDialog<PopupFbConnection> {
public:
    void show() override; // if a tutorial is open, disposes the window without showing it
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "PopupFbConnection"; }
    void fillLayout() override;
    // After a lost boss level, the connect button opens this window, and the game also changes to the map. This change must not
    // close the window.
    bool closesWithScreen() const override { return false; }
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    bool willLogIn_ = false; // true from the tap on the login button until the login starts; a spinner is shown meanwhile
};

} // namespace hollyfen
