#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// Not built yet.
class Root3d : public rt::Sprite {
public:
    static inline Root3d* instance = nullptr;
    rt::Sprite& gameContainer() { return *this; } // holds everything that the game shows
};

} // namespace hollyfen
