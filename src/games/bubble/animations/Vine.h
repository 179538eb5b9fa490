#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// Not built yet.
class Vine : public rt::Sprite {
public:
    static void destructor() {}
};

} // namespace hollyfen
