#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Announces "hero mode": the panel rises from below, stays for a moment under tinsel and drops away. Then hero mode starts. The
// panel closes when the level ends.
class MegaHarvesterPanel : public SingleDialog<MegaHarvesterPanel> {
public:
    static constexpr int HARVEST_ACTIVATE_TIME_OUT_FRAMES = 7;
    static inline bool PanelOnScreen = false; // true until the panel has left the screen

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
