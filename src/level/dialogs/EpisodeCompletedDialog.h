#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells the player that they have won the last level of a location. When the dialog has closed, the info dialog of the next level
// may open.
class EpisodeCompletedDialog : public SingleDialog<EpisodeCompletedDialog> {
public:
    static void tellOf(int location);

protected:
    std::string parseUIClass() const override {
        return byOrientation("EpisodeCompletedDialogMobilePort", "EpisodeCompletedDialogMobile");
    }
    void fill() override;
    // False, so that the dialog survives a change of the screen: its message is shown only once.
    bool leavesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    static inline int location_ = 1; // the completed location
    void showLocation();
    void onShare();
};

} // namespace hollyfen
