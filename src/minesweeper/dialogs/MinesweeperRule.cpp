#include "minesweeper/dialogs/MinesweeperRule.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/lang/LangManager.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/field/CellView.h"

namespace hollyfen {

namespace {

constexpr double cellSide = MinesweeperManager::DEFAULT_SIZE_CELL;

CellView& addOpenCell(rt::Sprite& picture, int column, int row, int adjacentMines) {
    const auto cell = picture.add(rt::make<CellView>());
    cell->updatePos(column, row);
    constexpr bool isMine = false, isClosed = false;
    cell->updateView(isMine, isClosed, adjacentMines);
    return *cell;
}

// Returns a picture of two cells side by side. The cells are centred in a square, because the pictures of all rules are square.
rt::DisplayPtr pictureOfTwoCells() {
    auto picture = rt::make<rt::MinSizeSprite>(2 * cellSide, 2 * cellSide);
    addOpenCell(*picture, 0, 0, 2).setY(cellSide / 2);
    const auto closed = picture->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MINESWEEPER, "fieldCellLight")));
    closed->setWidth(cellSide);
    closed->setHeight(cellSide);
    closed->setPosition(cellSide, cellSide / 2);
    return picture;
}

// Returns a picture of a cherry bomb among three open cells.
rt::DisplayPtr pictureOfFourCells() {
    constexpr int adjacentMines = 1;
    auto picture = rt::make<rt::Sprite>();
    addOpenCell(*picture, 0, 0, adjacentMines);
    addOpenCell(*picture, 0, 1, adjacentMines);
    addOpenCell(*picture, 1, 1, adjacentMines);
    addOpenCell(*picture, 1, 0, adjacentMines).createBomb(); // last, so that the bomb is in front of the other cells
    return picture;
}

} // namespace

void MinesweeperRule::onCreated() {
    Container::onCreated();
    setTextOf("rule_txt", LangManager::get(rule_.textKey));
    UIParser::fitIn(makePicture(), getChild<rt::Sprite>("rule_image"));
}

rt::DisplayPtr MinesweeperRule::makePicture() const {
    switch (rule_.pictureKind) {
    case PictureKind::Icon: return rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_ICONS, rule_.icon));
    case PictureKind::Bomb: return rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MINESWEEPER, "bomb_icon"));
    case PictureKind::TwoCells: return pictureOfTwoCells();
    case PictureKind::FourCells: break;
    }
    return pictureOfFourCells();
}

} // namespace hollyfen
