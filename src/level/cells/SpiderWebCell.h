#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Not built yet.
class SpiderWebCell : public rt::Sprite {
public:
    void collect(int delay = 0); // flies to the web target and counts there
};

} // namespace hollyfen
