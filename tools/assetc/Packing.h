#pragma once

#include <vector>

namespace assetc {

// The space for one picture on a texture, in pixels.
struct AtlasCell {
    int width = 0, height = 0;
    int x = 0, y = 0; // set by arrangeCells()
};
// The size of a texture in pixels.
struct SheetSize {
    int width = 0, height = 0; // both are 0 if the cells do not fit
};

// Places all cells on a sheet without overlaps. No side of the sheet is longer than `largest`. The same cells always get the same
// places.
SheetSize arrangeCells(std::vector<AtlasCell>& cells, int largest);

} // namespace assetc
