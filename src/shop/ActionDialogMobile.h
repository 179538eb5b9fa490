#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// A window with the shop's sales. Opens once per run, in the main menu.
class ActionDialogMobile : public SingleDialog<ActionDialogMobile> {
public:
    // Opens the window if there is a sale, but only once per run.
    static void offer();
    // Shows the window, or destroys it if there is nothing to offer now.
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
