#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

// The bed with the soil of all cells, as one picture.
class MinesweeperBG {
public:
    static constexpr const char* NAME_BG = "bg_minesweeper";
    static rt::PicturePtr create(int cellsPerSide, int cellSize); // in its place below the cells
};

} // namespace hollyfen
