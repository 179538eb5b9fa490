#pragma once

#include "display/Sprite.h"

#include <memory>

namespace hollyfen {

// The slide-out with the switches. Not built yet.
class SettingsPanelMobile : public rt::Sprite {
public:
    std::shared_ptr<rt::Sprite> container = add(rt::make<rt::Sprite>());
    std::shared_ptr<rt::Sprite> btnMail = rt::make<rt::Sprite>();
    bool busy = false, panelShown = false;
    void show() { panelShown = true; }
    void hide() { panelShown = false; }
    void destruct() { removeFromParent(true); }
};

} // namespace hollyfen
