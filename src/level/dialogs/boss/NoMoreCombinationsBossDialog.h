#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Shown when a boss level has no possible move. It offers another attempt or the map. `onHideComplete` reports the loss, unless
// the player has a life and tries again.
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
