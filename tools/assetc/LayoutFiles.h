#pragma once

#include "Workshop.h"

#include "runtime/layout/Layout.h"

namespace assetc {

// Copies all layouts, and the drawings that they include, from the folder `art` to the folder `programFolder`. The relative paths
// stay the same, so that the links still work.
void copyLayouts(const fs::path& art, const fs::path& programFolder);
// Renders the parts of layouts that have soft shadows, because the game would render them too slowly. Skips existing pictures,
// unless `anew` is true. Must be called after copyLayouts(). Not thread-safe.
void drawSlowPartsOfLayouts(const fs::path& programFolder, bool anew);

rt::LayoutPtr openLayout(const fs::path& file); // throws a Fault if the layout cannot be read; not thread-safe

} // namespace assetc
