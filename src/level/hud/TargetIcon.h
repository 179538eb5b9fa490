#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

struct RequiredItemVO;

// Creates the picture of a target, centred on its origin. A special piece gets its aura. The counters and the dialogs use the
// same picture.
rt::SpritePtr makeTargetIcon(const RequiredItemVO& item);

} // namespace hollyfen
