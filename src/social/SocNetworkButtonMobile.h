#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

// Invites a guest to connect. Dialogs borrow it. Not built yet.
class SocNetworkButtonMobile : public rt::Sprite {
public:
    void init(rt::Sprite&, rt::DisplayObject* = nullptr, std::function<void()> = {}) {}
    void show() {}
    void destruct() { removeFromParent(true); }
};

} // namespace hollyfen
