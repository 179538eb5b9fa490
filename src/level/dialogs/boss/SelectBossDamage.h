#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Lets the player choose how much extra damage each vegetable does to the boss, and then starts the boss level. It also opens
// before another attempt.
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
