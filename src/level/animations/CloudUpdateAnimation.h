#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Lets the old picture of a cloud grow and fade when the cloud changes or disappears.
class CloudUpdateAnimation {
public:
    // The old picture of the cloud. The caller must add `fadingCloud` to a sprite. When the picture has faded, `fadingCloud`
    // disposes itself.
    rt::SpritePtr fadingCloud = rt::make<rt::Sprite>();
    // `stage`: overlay code of the old cloud, CellType::CLOUD_1 to CLOUD_3. `x`, `y`: top left corner of the cell.
    void StartCloudUpdateAnimation(int stage, double x, double y);
};

} // namespace hollyfen
