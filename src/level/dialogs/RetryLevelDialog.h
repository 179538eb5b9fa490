#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Closes a level that was lost or left: another try, or the way back to the map. The level still lies behind it.
class RetryLevelDialog : public SingleDialog<RetryLevelDialog, TopPanelDialog> {
public:
    int level = 0;
    std::function<void()> onClose; // once it has hidden, before anything else
    bool noPossibleMoves = false;  // how the level ended; the text says so

    void show() override;
    void showNext(); // the other try, behind the loading screen
    void okHandler();

protected:
    std::string parseUIClass() const override { return "RetryLevelDialogMobileINT"; }
    void fill() override;
    void onHideCompleteHandler() override;
    Ranked ranked() const override { return {level}; }
    int framesUntilTopPanel() const override { return 5; }

private:
    void onInvite();

    bool retries_ = false, invites_ = false;
};

} // namespace hollyfen
