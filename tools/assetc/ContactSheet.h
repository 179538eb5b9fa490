#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

namespace assetc {

// Draws overview pictures of all drawings and layouts in a folder, so that a person can check them.
// - A drawing is shown in full size, in half size, as on the field of a level, and with a longest side of 40 pixels. A drawing
// that
//   is longer than 520 pixels is only shown once, scaled down.
// - An animated drawing is shown as a row of all its frames.
// - A layout is shown together with all drawings that it links, once for each of its frames.
// As soon as an overview picture is 4000 pixels high, the function starts the next one.
std::vector<rt::Bitmap> contactSheets(const fs::path& folder);

// Draws the whole map with the numbers of the levels and all moving decorations. Location 1 is at the bottom. `art` is the path
// of the project's folder art/.
rt::Bitmap mapSheet(const fs::path& art);

} // namespace assetc
