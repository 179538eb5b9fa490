#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

struct RequiredItemVO;

// Creates the icon of a level's target. The same icon is used beside the field and in the dialogs. Its origin is its centre.
rt::SpritePtr makeTargetIcon(const RequiredItemVO& item);

} // namespace hollyfen
