#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Lets the old picture of a cloud grow and fade when the cloud changes or disappears.
class CloudUpdateAnimation {
public:
    // An empty sprite, which the caller must add to the stage before the animation starts. It disposes itself when the picture of
    // the cloud has faded.
    rt::SpritePtr container = rt::make<rt::Sprite>();
    // `stage`: overlay code of the old cloud, CellType::CLOUD_1 to CLOUD_3. `x`, `y`: top left corner of the cell.
    void StartCloudUpdateAnimation(int stage, double x, double y);
};

} // namespace hollyfen
