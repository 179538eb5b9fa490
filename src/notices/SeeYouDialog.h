#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Asks whether the player wants to quit the game.
class SeeYouDialog : public SingletonDialog<SeeYouDialog> {
public:
    void show() override; // if a tutorial is open, disposes the window without showing it

protected:
    std::string parseUIClass() const override { return "SeeYouDialogMobile"; }
    void fillLayout() override;
};

} // namespace hollyfen
