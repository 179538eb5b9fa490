#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks the player to rate the game in the store, or to write what he does not like.
class RateDialog : public SingleDialog<RateDialog> {
public:
    static constexpr bool blockOrientation = false; // he writes in his mail program, not here

protected:
    std::string parseUIClass() const override { return "RateDialog"; }
    void fill() override;
    bool leavesWithScreen() const override { return false; } // asked once in a run
    bool canShowOnScreen() const override;
    void onCloseTriggeredHandler() override;
};

} // namespace hollyfen
