#pragma once

#include "level/dialogs/TopFriendsDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Game;

// Shows the results of a won boss level. The dialog opens on the map.
class BossLevelCompletedResultsDialog : public SingletonDialog<BossLevelCompletedResultsDialog, TopFriendsDialog> {
public:
    // Called once, shortly after the dialog has slid in. If the player closes the dialog while it is sliding in, called when the
    // dialog has closed.
    std::function<void()> onComplete;
    void showAtEnd(int endCode, const std::shared_ptr<Game>& record);

protected:
    std::string parseUIClass() const override { return "BossLevelCompleteInfoDialogMobile"; }
    void fillLayout() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;
    TopFriendsData topFriendsData() const override { return {level_, score_}; }

private:
    void onShare();

    int level_ = 0, score_ = 0;
};

} // namespace hollyfen
