#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Opens before a boss level starts. The player chooses how much extra damage each collected vegetable does to the boss.
class SelectBossDamage : public SingletonDialog<SelectBossDamage> {
public:
    static void showSelectBossDamage() { getInstance().show(); }

    void refresh() override { enableButtons(true); }
    void enableButtons(bool on);

protected:
    std::string parseUIClass() const override {
        return byOrientation("BossDifficultSelectionDialogMobilePort", "BossDifficultSelectionDialogMobile");
    }
    void fillLayout() override;
    void onCloseTriggeredHandler() override;

private:
    void showPrices();
    void updateButtons();
    void onExtraDamageChosen(int damage);
    void startBossLevel(int damage);
    void startLevelOrOfferLives();

    bool areButtonsEnabled_ = true; // false while the purchase dialog is open
};

} // namespace hollyfen
