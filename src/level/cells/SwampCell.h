#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

// The reeds over a cell. Not built yet.
class SwampCell : public rt::Sprite {
public:
    void collect(); // flies to the swamp target and counts there
    void playRemove(const std::function<void()>& complete) { complete(); }
};

} // namespace hollyfen
