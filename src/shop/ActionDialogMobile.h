#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Booster;

// A window with the shop's items on sale. It opens once per run of the game, in the main menu.
class ActionDialogMobile : public SingletonDialog<ActionDialogMobile> {
public:
    // Opens the window after a short delay, if there is a sale and the window was not shown in this run yet.
    static void openIfSalesExist();
    // Shows the window, or destroys it if the player has left the main menu or cannot use any item on sale.
    void show() override;
    // Removes the items whose sale has ended. If no item is left, closes the window.
    void refresh() override;

protected:
    std::string parseUIClass() const override { return "ActionDialogMobile"; }
    void fillLayout() override;

private:
    std::vector<std::shared_ptr<Booster>> offers_;
};

} // namespace hollyfen
