#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Tells the player that they have won the last level of a location.
class EpisodeCompletedDialog : public SingletonDialog<EpisodeCompletedDialog> {
protected:
    std::string parseUIClass() const override {
        return byOrientation("EpisodeCompletedDialogMobilePort", "EpisodeCompletedDialogMobile");
    }
    void fillLayout() override;
    // Returns false, because the player must see this message even if they leave the map before the dialog has appeared.
    bool closesWithScreen() const override { return false; }
    bool canShowOnScreen() const override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;

private:
    void showLocationPicture();
    void onShare();
};

} // namespace hollyfen
