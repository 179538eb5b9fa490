#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows how one stage of a cloud disappears: its picture grows and fades. The caller must add `item` to the stage. `item`
// disposes itself at the end.
class CloudUpdateAnimation {
public:
    rt::SpritePtr item = rt::make<rt::Sprite>();
    // `stage`: code of the cloud that is removed from the cell, CellType::CLOUD_1 to CLOUD_3. `x`, `y`: top left corner of the
    // cell.
    void StartCloudUpdateAnimation(int stage, double x, double y);
};

} // namespace hollyfen
