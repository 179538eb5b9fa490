#pragma once

#include "Workshop.h"

#include "runtime/layout/Layout.h"

namespace assetc {

// Copies all layouts and the drawings that they link, because the game reads the SVG files itself. The copies keep their relative
// paths, so that the links still work.
void copyLayouts(const fs::path& art, const fs::path& beside);
// Draws and saves the pictures with soft shadows, because drawing them in the game would take too long. If `anew` is true, saved
// pictures are drawn again, too. Must be called after copyLayouts(); not thread-safe.
void drawSlowLayoutPictures(const fs::path& beside, bool anew);

rt::LayoutPtr openLayout(const fs::path& file); // can also open the other layouts in its folder

} // namespace assetc
