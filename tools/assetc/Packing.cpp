#include "Packing.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace assetc {

namespace {

// The lower edge of the area that is already filled with cells. The edge consists of horizontal segments, from left to right.
class Skyline {
public:
    explicit Skyline(int width) : cellBottoms_{{0, 0, width}} {}

    // Places the cell as far up on the sheet as possible. The cell must not be wider than the sheet.
    void placeCell(AtlasCell& cell) {
        std::size_t best = cellBottoms_.size();
        int bestBottom = 0, bestWaste = 0;
        for (std::size_t i = 0; i < cellBottoms_.size(); ++i) {
            int top = 0, waste = 0;
            if (!fits(i, cell.width, top, waste)) break;
            const int bottom = top + cell.height;
            const bool isFirst = best == cellBottoms_.size();
            const bool isBetter = isFirst || std::pair(bottom, waste) < std::pair(bestBottom, bestWaste);
            if (!isBetter) continue;
            best = i;
            bestBottom = bottom;
            bestWaste = waste;
        }
        cell.x = cellBottoms_[best].x;
        cell.y = bestBottom - cell.height;
        addCellBottom(cell, best);
        height_ = std::max(height_, bestBottom);
    }
    int height() const { return height_; }

private:
    struct Segment {
        int x, y, width;
    };

    // Returns false if a cell with the left edge `cellBottoms_[first].x` would be too wide for the sheet. Otherwise, sets `top`
    // to the highest possible position of the cell, and `waste` to the number of pixels above the cell that would stay empty.
    bool fits(std::size_t first, int width, int& top, int& waste) const {
        const int right = cellBottoms_[first].x + width;
        if (right > cellBottoms_.back().x + cellBottoms_.back().width) return false;
        std::size_t end = first;
        for (; end < cellBottoms_.size() && cellBottoms_[end].x < right; ++end) top = std::max(top, cellBottoms_[end].y);
        for (std::size_t i = first; i < end; ++i)
            waste += (top - cellBottoms_[i].y) * (std::min(right, cellBottoms_[i].x + cellBottoms_[i].width) - cellBottoms_[i].x);
        return true;
    }

    // Adds the lower edge of `cell` to `cellBottoms_`. Removes or shortens the edges that the cell covers. `at`: index of the
    // first covered edge.
    void addCellBottom(const AtlasCell& cell, std::size_t at) {
        const int right = cell.x + cell.width;
        std::size_t end = at;
        while (end < cellBottoms_.size() && cellBottoms_[end].x + cellBottoms_[end].width <= right) ++end;
        if (end < cellBottoms_.size() && cellBottoms_[end].x < right) {
            cellBottoms_[end].width -= right - cellBottoms_[end].x;
            cellBottoms_[end].x = right;
        }
        cellBottoms_.erase(cellBottoms_.begin() + std::ptrdiff_t(at), cellBottoms_.begin() + std::ptrdiff_t(end));
        cellBottoms_.insert(cellBottoms_.begin() + std::ptrdiff_t(at), {cell.x, cell.y + cell.height, cell.width});
    }

    std::vector<Segment> cellBottoms_;
    int height_ = 0;
};

// Places all cells on a sheet that is `width` pixels wide. No cell may be wider than the sheet. Returns the height that the sheet
// needs.
int placeCells(std::vector<AtlasCell>& cells, int width) {
    // Begin with the highest cells, because this leaves less empty space between the cells.
    std::vector<AtlasCell*> highestFirst;
    for (AtlasCell& cell : cells) highestFirst.push_back(&cell);
    std::ranges::stable_sort(highestFirst, std::greater(),
                             [](const AtlasCell* cell) { return std::pair(cell->height, cell->width); });

    Skyline skyline(width);
    for (AtlasCell* cell : highestFirst) skyline.placeCell(*cell); // puts the cell as far up as possible
    return skyline.height();
}

} // namespace

// Finds a place on a texture for each picture. A cell is the space for one picture. Sets the position of each cell, and returns
// the size of the texture in pixels. No side of the texture is longer than `largest`. If the cells do not fit, both sides of the
// returned size are 0.
SheetSize arrangeCells(std::vector<AtlasCell>& cells, int largest) {
    // List the widths that the texture could have, from the widest cell to `largest`. If the widest cell is wider than `largest`,
    // there are none.
    int widest = 1;
    for (const AtlasCell& cell : cells) widest = std::max(widest, cell.width);
    std::vector<int> widths;
    const int step = std::max(8, largest / 128);
    for (int width = widest; width < largest; width += step) widths.push_back(width);
    if (widest <= largest) widths.push_back(largest);

    // Try each of these widths. Keep the arrangement with the smallest texture.
    SheetSize best;
    for (const int width : widths) {
        std::vector<AtlasCell> placedCells = cells;
        const int height = placeCells(placedCells, width);
        if (height > largest) continue; // the texture would be too high
        const bool isFirst = best.width == 0;
        const bool isSmaller = long(width) * height < long(best.width) * best.height;
        if (!isFirst && !isSmaller) continue;
        best = {width, height};
        cells = placedCells;
    }
    return best;
}

} // namespace assetc
