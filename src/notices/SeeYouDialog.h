#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks whether to leave the game.
class SeeYouDialog : public SingleDialog<SeeYouDialog> {
public:
    void show() override; // closes at once while the tutorial is open

protected:
    std::string parseUIClass() const override { return "SeeYouDialogMobile"; }
    void fill() override;
};

} // namespace hollyfen
