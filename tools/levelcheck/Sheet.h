#pragma once

#include "runtime/data/Value.h"
#include "runtime/gpu/Bitmap.h"

namespace levelcheck {

constexpr int cardWidth = 600, cardHeight = 680; // screen size that sheet() needs

// Returns one picture that shows the start of every level, with its limit and targets. Starts the game to draw it. The runtime
// must have been started in off-screen mode.
rt::Bitmap sheet(const rt::Value& levels);

} // namespace levelcheck
