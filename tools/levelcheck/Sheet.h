#pragma once

#include "runtime/data/Value.h"
#include "runtime/gpu/Bitmap.h"

namespace levelcheck {

constexpr int cardWidth = 600, cardHeight = 680; // the stage must have this size in pixels when sheet() is called

// Returns one picture that shows how each level looks at its start, with its targets and its number of moves or seconds. Starts
// the game to draw the levels. The runtime must have been started in off-screen mode.
rt::Bitmap sheet(const rt::Value& levels);

} // namespace levelcheck
