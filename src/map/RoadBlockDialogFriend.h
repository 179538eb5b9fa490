#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells that a friend has opened the player's location; going on posts it to the wall.
class RoadBlockDialogFriend : public SingleDialog<RoadBlockDialogFriend> {
public:
    void initAndShow() { show(); }

protected:
    std::string parseUIClass() const override { return "ui.clips::RoadBlockDialogFriend"; }
    void fill() override;

private:
    void showFriend();
    void onShare();
};

} // namespace hollyfen
