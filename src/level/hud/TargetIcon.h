#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

struct RequiredItemVO;

// Creates the icon of a level's target. Its origin is the centre.
rt::SpritePtr makeTargetIcon(const RequiredItemVO& item);

} // namespace hollyfen
