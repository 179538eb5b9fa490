#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Announces the bonus round (MegaHarvest) at the end of a won level. The bonus round starts when the panel has disappeared.
class MegaHarvesterPanel : public SingletonDialog<MegaHarvesterPanel> {
public:
    static constexpr int HARVEST_ACTIVATE_TIME_OUT_FRAMES = 7;
    static inline bool PanelOnScreen = false; // true while the panel is visible

    void show() override;
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "HeroModePopupMobile"; }
    void fillLayout() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;
    void setStartDefaultPosAndTween() override;

private:
    void slideIn();
};

} // namespace hollyfen
