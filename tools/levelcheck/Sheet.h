#pragma once

#include "runtime/data/Value.h"
#include "runtime/gpu/Bitmap.h"

namespace levelcheck {

constexpr int cardWidth = 600, cardHeight = 680; // the screen that sheet() needs

// The start of every level with its limit and targets, drawn by the game, which this starts. The runtime has to be started,
// off-screen.
rt::Bitmap sheet(const rt::Value& levels);

} // namespace levelcheck
