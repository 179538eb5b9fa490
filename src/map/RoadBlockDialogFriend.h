#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Tells the player that a friend has opened the next location.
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
