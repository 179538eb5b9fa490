#pragma once

#include "level/dialogs/LeaveLevelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks whether the player wants to leave the running level, and warns that this costs a life.
class QuitLevelDialog : public SingleDialog<QuitLevelDialog, LeaveLevelDialog> {
protected:
    std::string parseUIClass() const override { return "QuitLevelDialogMobile"; }
    void fillLayout() override;
    ChildNames childNames() const override { return {"header_text", "btnContinue", "btnCancel"}; }
    void reportLeaving() override;
};

} // namespace hollyfen
