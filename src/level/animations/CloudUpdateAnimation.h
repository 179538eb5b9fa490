#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// A stage of a cloud blows away. The caller adds `item` to the display; it frees itself.
class CloudUpdateAnimation {
public:
    rt::SpritePtr item = rt::make<rt::Sprite>();
    void StartCloudUpdateAnimation(int stage, double x, double y); // the overlay code that the cell leaves, its corner
};

} // namespace hollyfen
