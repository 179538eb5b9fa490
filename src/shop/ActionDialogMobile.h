#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// A window with a carousel of the shop's items on sale. If there is a sale, the window opens once per run of the game, in the
// main menu. While the window is open, `Dialog::hideAll` does nothing.
class ActionDialogMobile : public SingleDialog<ActionDialogMobile> {
public:
    // Opens the window after a short delay. Does nothing if the main menu is not on the screen, if there are no items on sale, or
    // if the window was already shown in this run. While the spinner or the dialog `SyncDialog` is shown, the window has to wait.
    static void offer();
    // Shows the window. If the main menu is no longer on the screen, or if the player cannot use any of the items on sale,
    // destroys the window instead.
    void show() override;
    // Removes the items whose sale has ended. If no item is left, closes the window.
    void refresh() override;

protected:
    std::string parseUIClass() const override { return "ActionDialogMobile"; }
    void fill() override;

private:
    std::vector<std::shared_ptr<Booster>> offers_;
};

} // namespace hollyfen
