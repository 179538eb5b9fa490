#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

namespace assetc {

// Overview pictures of all drawings in a folder, to check them by eye. Each drawing is shown in its own size, in its size on the
// field, and 40 pixels wide. Clips are shown as strips of their frames, layouts with everything that they link, in each of their
// frames. When a sheet is higher than 4000 pixels, the next line starts a new sheet.
std::vector<rt::Bitmap> contactSheets(const fs::path& folder);

// All locations of the map, one above the other, with their level buttons and moving decorations.
rt::Bitmap mapSheet(const fs::path& art);

} // namespace assetc
