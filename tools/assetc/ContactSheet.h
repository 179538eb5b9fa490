#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

namespace assetc {

// All drawings of a folder on one picture, to be judged by eye: each as drawn, as large as it is on the field, and 40 pixels
// wide; clips as strips of their frames; layouts with all that they link, every frame of them.
rt::Bitmap contactSheet(const fs::path& folder);

} // namespace assetc
