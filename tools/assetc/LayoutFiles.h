#pragma once

#include "Workshop.h"

#include "runtime/layout/Layout.h"

namespace assetc {

// Copies all layouts from the folder `art` to `beside`, the folder of the game's program. Also copies the drawings that the
// layouts include. The game reads these SVG files itself. The copies keep their relative paths, so that the links still work.
void copyLayouts(const fs::path& art, const fs::path& beside);
// Renders the parts of layouts that have soft shadows, and saves them as pictures, because the game would need too much time to
// render soft shadows. Skips pictures that are already saved, unless `anew` is true. Must be called after copyLayouts(). Not
// thread-safe.
void drawSlowLayoutPictures(const fs::path& beside, bool anew);

rt::LayoutPtr openLayout(const fs::path& file); // throws a Fault if the layout cannot be read; not thread-safe

} // namespace assetc
