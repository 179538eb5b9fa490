#pragma once

#include "Workshop.h"

#include "runtime/layout/Layout.h"

namespace assetc {

// Layouts stay drawings: the game reads them itself. They link others by their place under art/, so all linked drawings get the
// same places beside the program.
void copyLayouts(const fs::path& art, const fs::path& beside);
void drawSlowLayoutPictures(const fs::path& beside, bool anew); // after the copies, by one thread

rt::LayoutPtr openLayout(const fs::path& file); // with the layouts that lie beside it

} // namespace assetc
