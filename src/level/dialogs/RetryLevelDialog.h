#pragma once

#include "level/dialogs/TopFriendsDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Opens when the player has lost or left a level. The player can try the level again or return to the map.
class RetryLevelDialog : public SingletonDialog<RetryLevelDialog, TopFriendsDialog> {
public:
    int level = 0;
    std::function<void()> onClose; // called when the dialog has closed, before the level starts again or the map opens
    bool noPossibleMoves = false;  // true if the level ended because no move was possible; the dialog then explains this

    void show() override;
    void showNext(); // starts the level again; must be called while the loading screen is visible
    void okHandler();

protected:
    std::string parseUIClass() const override { return "RetryLevelDialogMobileINT"; }
    void fillLayout() override;
    void onHideCompleteHandler() override;
    TopFriendsData topFriendsData() const override { return {level}; }
    int framesUntilTopFriendsPanel() const override { return 5; }

private:
    void onInvite();
    void retryLevel();
    void returnToMap();

    bool wasRetryPressed_ = false, wasInvitePressed_ = false;
};

} // namespace hollyfen
