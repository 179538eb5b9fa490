#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// A carousel with the shop's items on sale. The main menu opens this window once each time the game is started. While the window
// is open, `Dialog::hideAll` does nothing.
class ActionDialogMobile : public SingleDialog<ActionDialogMobile> {
public:
    // Opens the carousel after a short delay if the main menu is on the screen, there are items on sale, and the carousel has not
    // been shown since the game was started. Waits while the menu is still loading or synchronizing.
    static void offer();
    void show() override;    // destroys the window instead if the player can use none of the items on sale
    void refresh() override; // removes items whose sale has ended; closes the window if none is left

protected:
    std::string parseUIClass() const override { return "ActionDialogMobile"; }
    void fill() override;

private:
    std::vector<std::shared_ptr<Booster>> offers_;
};

} // namespace hollyfen
