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

// Returns the picture for the rule about numbers: an open cell with the number 2, and a closed cell on its right.
rt::DisplayObjectPtr pictureOfNumberedCell() {
    // The picture is a square with the side of two cells, because the pictures of all rules are square. The two cells are in the
    // middle of its height, so they start half a cell below its upper edge.
    auto picture = rt::make<rt::MinSizeSprite>(2 * cellSide, 2 * cellSide);

    // Add the open cell. It is in column 0 and row 0, and shows the number 2.
    addOpenCell(*picture, 0, 0, 2).setY(cellSide / 2);

    // Add the closed cell.
    const auto closed = picture->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MINESWEEPER, "fieldCellLight")));
    closed->setWidth(cellSide);
    closed->setHeight(cellSide);
    closed->setPosition(cellSide, cellSide / 2);
    return picture;
}

// Returns the picture for the rule that explains how to find a mine: three open cells with the number 1 around a cherry bomb. The
// cells form a square.
rt::DisplayObjectPtr pictureOfBombAndNumbers() {
    constexpr int adjacentMines = 1; // the number on the cells
    auto picture = rt::make<rt::Sprite>();
    addOpenCell(*picture, 0, 0, adjacentMines); // column 0, row 0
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

// Returns the picture that the window with the rules of minesweeper shows next to this rule.
rt::DisplayObjectPtr MinesweeperRule::makePicture() const {
    switch (rule_.pictureKind) {
    case PictureKind::Icon: return rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_ICONS, rule_.icon)); // such as a booster
    case PictureKind::Bomb: return rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MINESWEEPER, "bomb_icon"));
    case PictureKind::NumberedCell: return pictureOfNumberedCell();
    case PictureKind::BombAndNumbers: break;
    }
    return pictureOfBombAndNumbers();
}

} // namespace hollyfen
