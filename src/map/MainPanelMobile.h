#pragma once

#include "map/MainPanel.h"
#include "social/SocNetworkPanelMobile.h"

#include <memory>

namespace hollyfen {

// The HUD of the map. Not built yet.
class MainPanelMobile : public MainPanel {
public:
    static inline bool hasInited = false, isShowingPopup = false;
    std::shared_ptr<SocNetworkPanelMobile> socNetworkPanel;
    static void freeze() {}
    static void unfreeze() {}
    void onResize() {}
    void destruct() { removeFromParent(true); }
    void updateBtnGPlayPosition() {}
    void updateActionLabels() {}
    void setBtnMinesweeperVisible(bool) {}
};

} // namespace hollyfen
