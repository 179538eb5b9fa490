#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The last level of a location has been won. When it has gone, the next level may open.
class EpisodeCompletedDialog : public SingleDialog<EpisodeCompletedDialog> {
public:
    static void tellOf(int location);

protected:
    std::string parseUIClass() const override {
        return byOrientation("EpisodeCompletedDialogMobilePort", "EpisodeCompletedDialogMobile");
    }
    void fill() override;
    bool leavesWithScreen() const override { return false; } // it is told but once
    bool canShowOnScreen() const override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    static inline int location_ = 1; // the completed one
    void showLocation();
    void onShare();
};

} // namespace hollyfen
