#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Congratulates the player on a won game of minesweeper. This window opens after the return to the map. When it has closed, the
// lobby opens.
class MinerWinGame : public SingletonDialog<MinerWinGame> {
protected:
    std::string parseUIClass() const override { return byOrientation("MinesWinDialog", "MinesWinDialogLand"); }
    void fillLayout() override;
    void onShow() override;
    void onHideCompleteHandler() override;

private:
    void onShare();
};

} // namespace hollyfen
