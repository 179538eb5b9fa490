#include "minesweeper/field/MinesweeperBG.h"

#include "base/Dim.h"
#include "minesweeper/MinesweeperManager.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/layout/Layout.h"

namespace hollyfen {

namespace {

constexpr int margin = 10;

// `cells`: number of cells in a row; `density`: pixels per unit
rt::Bitmap drawBackground(int cells, int cellSize, int density) {
    constexpr int firstFrame = 0;
    const int side = (cells * cellSize + 2 * margin) * density;
    rt::Bitmap bitmap(side, side);
    if (const rt::LayoutPtr bed = rt::loadLayout("MinesFieldBed")) {
        const double scale = side / bed->bounds(0).width;
        bed->draw(bitmap, firstFrame, {scale, 0, 0, scale, 0, 0});
    }
    const rt::LayoutPtr soil = rt::loadLayout("FieldCellDark");
    if (!soil) return bitmap;
    const double scale = density, centreOfFirstCell = margin + cellSize / 2.0;
    for (int cell = 0; cell < cells * cells; ++cell) {
        const double x = centreOfFirstCell + cell % cells * cellSize;
        const double y = centreOfFirstCell + cell / cells * cellSize;
        soil->draw(bitmap, firstFrame, {scale, 0, 0, scale, x * scale, y * scale});
    }
    return bitmap;
}

} // namespace

rt::PicturePtr MinesweeperBG::create(int cellsPerSide, int cellSize) {
    const int density = Dim::HD ? 2 : 1;
    const rt::TexturePtr texture = rt::Texture::fromBitmap(drawBackground(cellsPerSide, cellSize, density), density);
    texture->onRestore([=](const rt::Texture& lost) { lost.upload(drawBackground(cellsPerSide, cellSize, density)); });
    auto picture = rt::make<rt::Picture>(texture);
    picture->setName(NAME_BG);
    picture->setTouchable(false);
    picture->setPosition(MinesweeperManager::FIELD_X - margin, MinesweeperManager::FIELD_Y - margin);
    return picture;
}

} // namespace hollyfen
