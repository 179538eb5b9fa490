#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

// Draws the background of the mine field: a garden bed with a patch of soil for each cell.
class MinesweeperBG {
public:
    static constexpr const char* NAME_BG = "bg_minesweeper";
    // Returns the background as a single picture. Its position matches the position of the cells.
    static rt::PicturePtr create(int cellsPerSide, int cellSize);
};

} // namespace hollyfen
