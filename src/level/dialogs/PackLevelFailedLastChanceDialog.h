#pragma once

#include "level/dialogs/LastChanceDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Offers to continue a lost level: sells moves or time together with extra turns for the cherry bombs, at a discount. The game
// does not use this dialog at present.
class PackLevelFailedLastChanceDialog : public SingleDialog<PackLevelFailedLastChanceDialog, LastChanceDialog> {
public:
    void showResults(int endCode, const std::shared_ptr<Game>& record, int discount); // percent: 40, 50 or 70

protected:
    std::string parseUIClass() const override { return "EndLevelPacks"; }
    void fill() override;
    void onItemTaken() override;
    void onCloseTriggeredHandler() override;

private:
    int discount_ = 0;
};

} // namespace hollyfen
