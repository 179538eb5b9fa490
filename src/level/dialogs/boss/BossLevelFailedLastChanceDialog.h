#pragma once

#include "level/dialogs/LastChanceDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Offers extra moves when the player has lost a boss level. Unlike in LevelFailedLastChanceDialog, the player cannot ask a friend
// for moves.
class BossLevelFailedLastChanceDialog : public SingletonDialog<BossLevelFailedLastChanceDialog, LastChanceDialog> {
public:
    void showResults(int endCode, const std::shared_ptr<Game>& record);

protected:
    std::string parseUIClass() const override {
        return byOrientation("BossWinNonFinalDialogMobile", "BossWinNonFinalDialogMobileLand");
    }
    void fillLayout() override;
    void onItemTaken() override;
};

} // namespace hollyfen
