#pragma once

#include "Workshop.h"

#include "runtime/layout/Layout.h"

namespace assetc {

// Copies all layouts, and all drawings that they link, from the folder `art` to the folder of the game's program, `beside`. The
// game reads these SVG files itself. The copies keep their relative paths, so that the links still work.
void copyLayouts(const fs::path& art, const fs::path& beside);
// Draws all pictures in layouts that have soft shadows, and saves them for the game, because the game would need too much time to
// draw them. Skips pictures that are already saved, unless `anew` is true. Must be called after copyLayouts(). Not thread-safe.
void drawSlowLayoutPictures(const fs::path& beside, bool anew);

rt::LayoutPtr openLayout(const fs::path& file); // throws a Fault if the layout cannot be read; not thread-safe

} // namespace assetc
