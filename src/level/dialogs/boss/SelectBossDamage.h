#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Lets the player choose the extra damage of each collected vegetable in a boss level.
class SelectBossDamage : public SingleDialog<SelectBossDamage> {
public:
    static void showSelectBossDamage() { getInstance().show(); }

    void refresh() override { enableButtons(true); }
    void enableButtons(bool on);

protected:
    std::string parseUIClass() const override {
        return byOrientation("BossDifficultSelectionDialogMobilePort", "BossDifficultSelectionDialogMobile");
    }
    void fill() override;
    void onCloseTriggeredHandler() override;

private:
    void showTerms();
    void choose(int damage);
    void grant(int damage);
    void leaveForLevel();

    bool enabled_ = true; // false while the purchase dialog is open
};

} // namespace hollyfen
