#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// One stage of a cloud blows away. The caller must add `item` to the stage; it disposes itself.
class CloudUpdateAnimation {
public:
    rt::SpritePtr item = rt::make<rt::Sprite>();
    // `stage` is the overlay code that is removed from the cell; `x` and `y` are the cell's corner.
    void StartCloudUpdateAnimation(int stage, double x, double y);
};

} // namespace hollyfen
