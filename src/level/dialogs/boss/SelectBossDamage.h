#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// How much harder every vegetable hits the boss; then his level begins. After a loss it is the way back to him.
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

    bool enabled_ = true; // not while a purchase is asked about
};

} // namespace hollyfen
