#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Shown after a level was lost or left. It offers another attempt or the way back to the map. The level's screen is still behind
// it.
class RetryLevelDialog : public SingleDialog<RetryLevelDialog, TopPanelDialog> {
public:
    int level = 0;
    std::function<void()> onClose; // called when the dialog has been hidden, before the next attempt or the map
    bool noPossibleMoves = false;  // true if the level ended because no move was possible; changes the text

    void show() override;
    void showNext(); // starts the next attempt; call it while the loading screen is visible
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
