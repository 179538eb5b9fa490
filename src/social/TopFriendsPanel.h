#pragma once

#include "runtime/data/Value.h"
#include "runtime/display/Sprite.h"

#include <memory>

namespace hollyfen {

// The best friends on a level. Not built yet.
class TopFriendsPanel : public rt::Sprite {
public:
    static constexpr bool isBuilt = false; // until then dialogs keep no room for it
    static std::shared_ptr<TopFriendsPanel> factory(const rt::Value&, bool = false) { return rt::make<TopFriendsPanel>(); }
    void show(rt::Sprite&) {}
    void init(rt::Sprite&) {}
    void smartHide() {}
    void hide() {}
    void destroy() { removeFromParent(true); }
};

} // namespace hollyfen
