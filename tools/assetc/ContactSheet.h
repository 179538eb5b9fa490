#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

namespace assetc {

// All drawings of a folder side by side, to be judged by eye: each as drawn, as large as it is on the field, and 40 pixels
// wide; clips as strips of their frames; layouts with all that they link, every frame of them. A sheet ends with the line
// that passes 4000 pixels, and the next goes on.
std::vector<rt::Bitmap> contactSheets(const fs::path& folder);

// All locations of the map one above the other, with their level buttons and what moves in them.
rt::Bitmap mapSheet(const fs::path& art);

} // namespace assetc
