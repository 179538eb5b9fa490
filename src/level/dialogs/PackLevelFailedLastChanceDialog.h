#pragma once

#include "level/dialogs/LastChanceDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Sells a discounted pack of extra moves or time when the player has lost a level. The game does not use this dialog at present.
class PackLevelFailedLastChanceDialog : public SingletonDialog<PackLevelFailedLastChanceDialog, LastChanceDialog> {
public:
    // `discount`: 40, 50 or 70 percent. The shop uses the same number as the id of the pack.
    void showResults(int endCode, const std::shared_ptr<Game>& record, int discount);

protected:
    std::string parseUIClass() const override { return "EndLevelPacks"; }
    void fillLayout() override;
    void onItemTaken() override;
    void onCloseTriggeredHandler() override;

private:
    int discount_ = 0;
};

} // namespace hollyfen
