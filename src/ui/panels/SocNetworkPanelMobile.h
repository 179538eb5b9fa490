#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// The slide-out with the social networks. Not built yet.
class SocNetworkPanelMobile : public rt::Sprite {
public:
    void updateBtnsFrames() {}
    void hide() {}
    void destruct() { removeFromParent(true); }
};

} // namespace hollyfen
