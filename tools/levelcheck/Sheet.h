#pragma once

#include "runtime/data/Value.h"
#include "runtime/gpu/Bitmap.h"

namespace levelcheck {

constexpr int cardWidth = 600, cardHeight = 680; // the stage must have this size in pixels when drawLevelOverview() is called

// Returns one picture that shows the start of each level. The runtime must have been started in off-screen mode.
rt::Bitmap drawLevelOverview(const rt::Value& levels);

} // namespace levelcheck
