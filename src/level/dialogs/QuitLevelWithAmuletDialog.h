#pragma once

#include "level/dialogs/LeaveLevelDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Asks whether the player wants to leave the running level. Replaces QuitLevelDialog if the player has endless lives.
class QuitLevelWithAmuletDialog : public SingletonDialog<QuitLevelWithAmuletDialog, LeaveLevelDialog> {
protected:
    std::string parseUIClass() const override { return "RetryDialogMobile"; }
    ChildNames childNames() const override { return {"title_text", "retry_button", "exit_button"}; }
};

} // namespace hollyfen
