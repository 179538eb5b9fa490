#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Congratulates the player on a won game. The lobby opens after this window.
class MinerWinGame : public SingleDialog<MinerWinGame> {
protected:
    std::string parseUIClass() const override { return byOrientation("MinesWinDialog", "MinesWinDialogLand"); }
    void fill() override;
    void onShow() override;
    void onHideCompleteHandler() override;

private:
    void onShare();
};

} // namespace hollyfen
