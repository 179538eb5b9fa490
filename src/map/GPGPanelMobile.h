#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The slide-out of the game services. Not built yet.
class GPGPanelMobile : public rt::Sprite {
public:
    void destruct() { removeFromParent(true); }
};

} // namespace hollyfen
