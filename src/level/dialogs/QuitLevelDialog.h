#pragma once

#include "level/dialogs/LeaveLevelDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Asks whether the player wants to leave the running level, and warns that this costs a life.
class QuitLevelDialog : public SingletonDialog<QuitLevelDialog, LeaveLevelDialog> {
protected:
    std::string parseUIClass() const override { return "QuitLevelDialogMobile"; }
    void fillLayout() override;
    ChildNames childNames() const override { return {"header_text", "btnContinue", "btnCancel"}; }
    void trackLevelExit() override;
};

} // namespace hollyfen
