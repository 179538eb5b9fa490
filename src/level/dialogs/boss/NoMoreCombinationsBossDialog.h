#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Opens when a boss level has ended because no move is possible. The player can try the level again or return to the map. When
// the dialog has closed, the lost level is reported to the server, unless the player has a life left and tries the level again.
class NoMoreCombinationsBossDialog : public SingleDialog<NoMoreCombinationsBossDialog> {
public:
    void showResults() { show(); }

protected:
    std::string parseUIClass() const override { return "NoMoreCombBoss"; }
    void fill() override;
    void onCloseTriggeredHandler() override;

private:
    void onRetry();
};

} // namespace hollyfen
