#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

struct RequiredItemVO;

// Creates the icon of a level's target, for the panel beside the field and for dialogs. The origin of the icon is its centre.
rt::SpritePtr makeTargetIcon(const RequiredItemVO& item);

} // namespace hollyfen
