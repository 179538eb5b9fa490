#pragma once

#include "display/Sprite.h"
#include "ui/panels/SocNetworkPanelMobile.h"

#include <memory>

namespace hollyfen {

// The start menu. Not built yet.
class MenuPanel : public rt::Sprite {
public:
    static constexpr double ADDED_LANDSCAPE_SCALE = 0.77; // of the title in landscape
    std::shared_ptr<SocNetworkPanelMobile> socNetworkPanel;
    void onResize() {}
    void destruct() { removeFromParent(true); }
};

} // namespace hollyfen
