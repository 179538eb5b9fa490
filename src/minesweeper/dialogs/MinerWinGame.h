#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Greets a won game once the map is back. The lobby follows.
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
