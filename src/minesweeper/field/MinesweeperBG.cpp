#include "minesweeper/field/MinesweeperBG.h"

#include "base/Dim.h"
#include "minesweeper/MinesweeperManager.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/layout/Layout.h"

namespace hollyfen {

namespace {

constexpr int margin = 10;

// Draws the background of the minesweeper field: a garden bed with a patch of soil for each cell.
// - cells: number of cells in a row, and also number of rows
// - cellSize: width and height of a cell, in units
// - density: pixels per unit
rt::Bitmap drawBackground(int cells, int cellSize, int density) {
    constexpr int firstFrame = 0;
    const int side = (cells * cellSize + 2 * margin) * density; // in pixels
    rt::Bitmap bitmap(side, side);

    // Draw the garden bed, so that it fills the whole bitmap.
    if (const rt::LayoutPtr bed = rt::loadLayout("MinesFieldBed")) {
        const double scale = side / bed->bounds(0).width;
        bed->draw(bitmap, firstFrame, {scale, 0, 0, scale, 0, 0});
    }

    // Draw the patches of soil, row by row. The drawing must be placed by its centre.
    const rt::LayoutPtr soil = rt::loadLayout("FieldCellDark");
    if (!soil) return bitmap;
    const double scale = density, centreOfFirstCell = margin + cellSize / 2.0;
    for (int cell = 0; cell < cells * cells; ++cell) {
        const double x = centreOfFirstCell + cell % cells * cellSize; // in units
        const double y = centreOfFirstCell + cell / cells * cellSize;
        soil->draw(bitmap, firstFrame, {scale, 0, 0, scale, x * scale, y * scale});
    }
    return bitmap;
}

} // namespace

// Returns the background of the minesweeper field as a single picture. Called when the mini-game opens.
rt::PicturePtr MinesweeperBG::create(int cellsPerSide, int cellSize) {
    // Draw the background. Large screens need twice as many pixels.
    const int density = Dim::HD ? 2 : 1;
    const rt::TexturePtr texture = rt::Texture::fromBitmap(drawBackground(cellsPerSide, cellSize, density), density);

    // If the graphics card loses the picture, draw it again.
    texture->onRestore([=](const rt::Texture& lost) { lost.upload(drawBackground(cellsPerSide, cellSize, density)); });

    // Place the picture behind the cells. It extends beyond them by `margin` on each side.
    auto picture = rt::make<rt::Picture>(texture);
    picture->setName(NAME_BG);
    picture->setTouchable(false);
    picture->setPosition(MinesweeperManager::FIELD_X - margin, MinesweeperManager::FIELD_Y - margin);
    return picture;
}

} // namespace hollyfen
