#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

struct RequiredItemVO;

// The picture of a target, a special piece with its aura, round its middle. The counters and the level's info show the same.
rt::SpritePtr makeTargetIcon(const RequiredItemVO& item);

} // namespace hollyfen
