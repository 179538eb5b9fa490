#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Announces "hero mode": rises from below, stays a moment under tinsel, drops away and then starts the last harvest. It goes with
// its level.
class MegaHarvesterPanel : public SingleDialog<MegaHarvesterPanel> {
public:
    static constexpr int HARVEST_ACTIVATE_TIME_OUT_FRAMES = 7;
    static inline bool PanelOnScreen = false; // until it has left

    void show() override;
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "HeroModePopupMobile"; }
    void fill() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;
    void setStartDefaultPosAndTween() override;
};

} // namespace hollyfen
