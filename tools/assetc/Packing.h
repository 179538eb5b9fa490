#pragma once

#include <vector>

namespace assetc {

struct Cell {
    int width = 0, height = 0; // must be set
    int x = 0, y = 0;          // set by arrange()
};
struct Sheet {
    int width = 0, height = 0; // 0: the cells do not fit
};

// Arranges all cells on the smallest possible sheet, whose sides are at most `largest`. Deterministic.
Sheet arrange(std::vector<Cell>& cells, int largest);

} // namespace assetc
