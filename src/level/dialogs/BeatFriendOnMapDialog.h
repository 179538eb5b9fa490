#pragma once

#include "social/SocApiUser.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells the player that they have just passed a friend on the map.
class BeatFriendOnMapDialog : public SingleDialog<BeatFriendOnMapDialog> {
public:
    static void showBeat(const SocApiUserPtr& passed); // `passed` is the friend; does nothing while the tutorial is visible

protected:
    std::string parseUIClass() const override { return "FriendsPassedOnMapDialogMobile"; }
    void fill() override;
    void beforeShow() override;
    void onShowCompleteHandler() override;

private:
    void onShare();

    SocApiUserPtr friend_;
};

} // namespace hollyfen
