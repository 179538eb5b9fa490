#pragma once

#include <vector>

namespace assetc {

struct Cell {
    int width = 0, height = 0; // wanted
    int x = 0, y = 0;          // found
};
struct Sheet {
    int width = 0, height = 0; // 0: the cells do not fit
};

// Puts all cells on the smallest sheet with no side above `largest`. The same cells always come to lie in the same places.
Sheet arrange(std::vector<Cell>& cells, int largest);

} // namespace assetc
