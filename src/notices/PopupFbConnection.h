#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells a guest who has never logged in what he gains by it. Its button starts the login once the window has gone.
class PopupFbConnection : public SingleDialog<PopupFbConnection> {
public:
    void show() override; // closes at once while the tutorial is there
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "PopupFbConnection"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; } // who asks for it after a lost level leaves that
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    bool holdsSpinner_ = false; // from the press until the check of the network takes it over
};

} // namespace hollyfen
