#pragma once

#include "level/dialogs/TopFriendsDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Game;

// Opens when the player has lost or left a boss level. The player can try the level again or return to the map.
class BossLooseDialog : public SingletonDialog<BossLooseDialog, TopFriendsDialog> {
public:
    std::shared_ptr<Game> game;
    std::function<void()> onClose; // called once, when the dialog closes, even if the player tries the level again
    // Called once, shortly after the dialog has opened. If the dialog closes before that, called as soon as it has closed.
    std::function<void()> onComplete;

    void okHandler();

protected:
    std::string parseUIClass() const override { return "BossLooseDialogMobile"; }
    void fillLayout() override;
    void onShowCompleteHandler() override;
    void onCloseTriggeredHandler() override;
    void onHideCompleteHandler() override;
    TopFriendsData topFriendsData() const override;
};

} // namespace hollyfen
