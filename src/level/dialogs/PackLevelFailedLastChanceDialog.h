#pragma once

#include "level/dialogs/LastChanceDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Sells a discounted pack when the player has lost a level: extra moves or time, together with extra turns for the countdown of
// the cherry bombs. The game does not use this dialog at present.
class PackLevelFailedLastChanceDialog : public SingleDialog<PackLevelFailedLastChanceDialog, LastChanceDialog> {
public:
    // `discount`: 40, 50 or 70 percent. The shop uses the same number as the id of the pack.
    void showResults(int endCode, const std::shared_ptr<Game>& record, int discount);

protected:
    std::string parseUIClass() const override { return "EndLevelPacks"; }
    void fill() override;
    void onItemTaken() override;
    void onCloseTriggeredHandler() override;

private:
    int discount_ = 0;
};

} // namespace hollyfen
