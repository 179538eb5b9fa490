#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Opens when a boss level has ended because no move is possible. The player can try the level again or return to the map.
class NoMoreCombinationsBossDialog : public SingletonDialog<NoMoreCombinationsBossDialog> {
public:
    void showResults() { show(); }

protected:
    std::string parseUIClass() const override { return "NoMoreCombBoss"; }
    void fillLayout() override;
    void onCloseTriggeredHandler() override;

private:
    void onRetry();
};

} // namespace hollyfen
