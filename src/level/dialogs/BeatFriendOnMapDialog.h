#pragma once

#include "social/SocApiUser.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Tells the player that they have just passed a friend on the map.
class BeatFriendOnMapDialog : public SingletonDialog<BeatFriendOnMapDialog> {
public:
    // `passed`: the friend whom the player has passed. Does nothing while the tutorial is visible.
    static void showBeat(const SocApiUserPtr& passed);

protected:
    std::string parseUIClass() const override { return "FriendsPassedOnMapDialogMobile"; }
    void fillLayout() override;
    void beforeShow() override;
    void onShowCompleteHandler() override;

private:
    void onShare();

    SocApiUserPtr friend_;
};

} // namespace hollyfen
