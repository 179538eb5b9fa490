#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

namespace assetc {

// Draws overview pictures of all drawings and layouts in a folder, so that a person can check them. Also shows all frames of
// animated drawings and layouts.
std::vector<rt::Bitmap> drawContactSheets(const fs::path& folder);

// Draws the whole map with the numbers of the levels. `art` is the path of the project's folder art/.
rt::Bitmap drawMapSheet(const fs::path& art);

} // namespace assetc
