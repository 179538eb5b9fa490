#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Tells the player that a friend has opened the next location. The "Continue" button posts
// this on the player's wall at the social network.
class RoadBlockDialogFriend : public SingletonDialog<RoadBlockDialogFriend> {
public:
    void initAndShow() { show(); }

protected:
    std::string parseUIClass() const override { return "ui.clips::RoadBlockDialogFriend"; }
    void fillLayout() override;

private:
    void showFriend();
    void onShare();
};

} // namespace hollyfen
