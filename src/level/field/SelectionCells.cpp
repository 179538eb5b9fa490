#include "level/field/SelectionCells.h"

#include "level/BubbleMain.h"
#include "level/LevelState.h"
#include "level/cells/BubbleCell.h"
#include "level/field/BubbleField.h"
#include "runtime/display/Picture.h"

namespace hollyfen {

namespace {

struct CellHighlight : LevelPart {
    // Snow is drawn partly behind and partly in front of the pieces. This layer lies between the back part of the snow and the
    // pieces.
    std::shared_ptr<rt::Sprite> layer;
    rt::DisplayObjectPtr square;
    std::vector<rt::DisplayObjectPtr> rowSquares;
    BubbleCell* cell = nullptr;
};

// Highlights a cell at which the player aims a booster or a potion. Adds a white square that slowly appears and disappears again
// and again. Returns the square, or null if there is nothing to highlight.
rt::DisplayObjectPtr addPulsingSquare(const BubbleCell* cell) {
    const auto& layer = levelPart<CellHighlight>().layer;    // null until init() was called
    if (!cell || cell->isClosed() || !layer) return nullptr; // closed: the field has a hole in this place

    // Add an invisible square in the place of the cell.
    const auto square = layer->add(rt::make<rt::Quad>(BubbleCell::CELL_SIZE, BubbleCell::CELL_SIZE, 0xffffff));
    square->setPosition(cell->getZeroPoint().x, cell->getZeroPoint().y);
    square->setAlpha(0);

    // Let it pulse until it is removed.
    BubbleMain::levelClock()
        .tween(square.get(), SelectionCells::SELECT_ANIM_DURATION / 2)
        .alphaTo(SelectionCells::SELECTION_MAX_ALPHA)
        .repeatForever()
        .alternateDirection();
    return square;
}

} // namespace

void SelectionCells::init() {
    CellHighlight& highlight = levelPart<CellHighlight>();
    BubbleField* field = BubbleField::getInstance();
    highlight.layer = rt::make<rt::Sprite>();
    highlight.layer->setTouchable(false);
    const rt::Sprite* const layerBehindPieces = field->layerBehindPieces();
    field->addAt(highlight.layer, layerBehindPieces ? field->indexOf(*layerBehindPieces) + 1 : 0);
}

BubbleCell* SelectionCells::currentCell() { return levelPart<CellHighlight>().cell; }

// Called when the player aims a booster or a potion at another cell. Highlights only this cell. If `cell` is null, highlights
// nothing.
void SelectionCells::updateSingleSelection(BubbleCell* cell) {
    stopGroupSelection(); // removes the highlight of a whole row

    // Replace the square on the old cell by a square on the new cell. `highlight` exists once in each level and ends with the
    // level.
    CellHighlight& highlight = levelPart<CellHighlight>();
    if (highlight.square) highlight.square->dispose();
    highlight.cell = cell;
    highlight.square = addPulsingSquare(cell);
}

void SelectionCells::selectRow(int row) {
    stopGroupSelection();
    for (const BubbleCell* const cell : BubbleField::getInstance()->getFieldCells()[std::size_t(row)]) {
        if (cell == currentCell()) continue; // already highlighted
        const rt::DisplayObjectPtr square = addPulsingSquare(cell);
        if (square) levelPart<CellHighlight>().rowSquares.push_back(square);
    }
}

void SelectionCells::stopGroupSelection() {
    for (const rt::DisplayObjectPtr& square : std::exchange(levelPart<CellHighlight>().rowSquares, {})) square->dispose();
}

} // namespace hollyfen
