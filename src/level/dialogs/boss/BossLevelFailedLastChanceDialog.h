#pragma once

#include "level/dialogs/LastChanceDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// More moves against the boss. No friend helps here.
class BossLevelFailedLastChanceDialog : public SingleDialog<BossLevelFailedLastChanceDialog, LastChanceDialog> {
public:
    void showResults(int endCode, const std::shared_ptr<Game>& record);

protected:
    std::string parseUIClass() const override {
        return byOrientation("BossWinNonFinalDialogMobile", "BossWinNonFinalDialogMobileLand");
    }
    void fill() override;
    void onItemTaken() override;
};

} // namespace hollyfen
