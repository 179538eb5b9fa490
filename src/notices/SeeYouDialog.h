#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks whether the player wants to quit the game.
class SeeYouDialog : public SingleDialog<SeeYouDialog> {
public:
    void show() override; // if a tutorial is open, disposes the window without showing it

protected:
    std::string parseUIClass() const override { return "SeeYouDialogMobile"; }
    void fillLayout() override;
};

} // namespace hollyfen
