#pragma once

#include "level/dialogs/LeaveLevelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The same question for a player whose lives do not run out.
class QuitLevelWithAmuletDialog : public SingleDialog<QuitLevelWithAmuletDialog, LeaveLevelDialog> {
protected:
    std::string parseUIClass() const override { return "RetryDialogMobile"; }
    Names names() const override { return {"title_text", "retry_button", "exit_button"}; }
};

} // namespace hollyfen
