#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

namespace assetc {

// Draws overview pictures of all drawings and layouts in a folder, so that a person can check them.
// - A drawing is shown in three sizes. If one of its sides is longer than 520 pixels, it is shown only once, scaled down.
// - An animated drawing is shown as a row of all its frames.
// - A layout is shown once for each of its frames, together with all drawings that it includes.
// When an overview picture is 4000 pixels high, the function starts the next picture.
std::vector<rt::Bitmap> contactSheets(const fs::path& folder);

// Draws the whole map with the numbers of the levels and all moving decorations. Location 1 is at the bottom. `art` is the path
// of the project's folder art/.
rt::Bitmap mapSheet(const fs::path& art);

} // namespace assetc
