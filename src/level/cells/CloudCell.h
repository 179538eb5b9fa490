#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Not built yet.
class CloudCell : public rt::Sprite {
public:
    explicit CloudCell(int) {} // stage 1 to 3
    void destroy() {}
};

} // namespace hollyfen
