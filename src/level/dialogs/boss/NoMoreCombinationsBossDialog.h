#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// A boss level without a possible move: another try, or the map. `onHideComplete` reports the loss, which a try with a life
// skips.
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
