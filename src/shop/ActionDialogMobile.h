#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// The carousel of what is on sale, which the menu shows once in a run. While it is open, `Dialog::hideAll` does nothing.
class ActionDialogMobile : public SingleDialog<ActionDialogMobile> {
public:
    static void offer();     // once the start allows it, the stock has come, and the menu waits for nothing
    void show() override;    // not when there is nothing for this player
    void refresh() override; // what has ended goes, and with the last of it the window

protected:
    std::string parseUIClass() const override { return "ActionDialogMobile"; }
    void fill() override;

private:
    std::vector<std::shared_ptr<Booster>> offers_;
};

} // namespace hollyfen
