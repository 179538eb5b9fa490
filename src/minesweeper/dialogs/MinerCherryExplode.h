#pragma once

#include "base/OwnedCallback.h"
#include "minesweeper/dialogs/MinesweeperDialogBase.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// This window opens after a lost game of minesweeper. `onContinue` starts another game, and `onEnd` returns to the map.
class MinerCherryExplode : public SingletonDialog<MinerCherryExplode, MinesweeperDialogBase> {
public:
    static void showLastChance(OwnedCallback<> onContinue, OwnedCallback<> onEnd);

protected:
    std::string parseUIClass() const override { return byOrientation("CherryExplosionDialog", "CherryExplosionDialogLand"); }
    void fillLayout() override;
    void updateOfferText(bool free) override;
    void play() override;
    void onShow() override;
    void onCloseTriggeredHandler() override;

private:
    OwnedCallback<> onContinue_, onEnd_;
};

} // namespace hollyfen
