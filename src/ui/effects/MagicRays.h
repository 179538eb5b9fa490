#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// A burst of light rays behind the content of a window. Not built yet.
class MagicRays : public rt::Sprite {
public:
    void show() {}
    void hide() {}
};

} // namespace hollyfen
