#pragma once

#include "runtime/display/Holder.h"

namespace hollyfen {

// The login to a social network, one button on the menu and the map. Not built yet, but it has its place.
class SocNetworkPanelMobile : public rt::Sprite {
public:
    void updateBtnsFrames() {}
    void hide() {}
    void destruct() { removeFromParent(true); }

protected:
    void created() override {
        add(rt::make<rt::Holder>(126, 126));
        setTouchable(false);
    }
};

} // namespace hollyfen
