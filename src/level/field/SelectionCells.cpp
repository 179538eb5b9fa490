#include "level/field/SelectionCells.h"

#include "level/BubbleMain.h"
#include "level/LevelState.h"
#include "level/cells/BubbleCell.h"
#include "level/field/BubbleField.h"
#include "runtime/display/Picture.h"

namespace hollyfen {

namespace {

struct Highlight : LevelPart {
    // Snow is drawn partly behind and partly in front of the pieces. This layer lies between the back part of the snow and the
    // pieces.
    std::shared_ptr<rt::Sprite> layer;
    rt::DisplayPtr square;
    std::vector<rt::DisplayPtr> rowSquares;
    BubbleCell* cell = nullptr;
};

rt::DisplayPtr addPulsingSquare(const BubbleCell* cell) {
    const auto& layer = levelPart<Highlight>().layer;
    if (!cell || cell->isClosed() || !layer) return nullptr;
    const auto square = layer->add(rt::make<rt::Quad>(BubbleCell::CELL_SIZE, BubbleCell::CELL_SIZE, 0xffffff));
    square->setPosition(cell->getZeroPoint().x, cell->getZeroPoint().y);
    square->setAlpha(0);
    BubbleMain::levelClock()
        .tween(square.get(), SelectionCells::SELECT_ANIM_DURATION / 2)
        .alphaTo(SelectionCells::SELECTION_MAX_ALPHA)
        .repeat(0)
        .alternateDirection();
    return square;
}

} // namespace

void SelectionCells::init() {
    Highlight& highlight = levelPart<Highlight>();
    BubbleField* field = BubbleField::getInstance();
    highlight.layer = rt::make<rt::Sprite>();
    highlight.layer->setTouchable(false);
    field->addAt(highlight.layer, field->layerBehindPieces() ? field->indexOf(*field->layerBehindPieces()) + 1 : 0);
}

BubbleCell* SelectionCells::currentCell() { return levelPart<Highlight>().cell; }

void SelectionCells::updateSingleSelection(BubbleCell* cell) {
    stopGroupSelection();
    Highlight& highlight = levelPart<Highlight>();
    if (const auto old = std::exchange(highlight.square, nullptr)) old->dispose();
    highlight.cell = cell;
    highlight.square = addPulsingSquare(cell);
}

void SelectionCells::selectRow(int row) {
    stopGroupSelection();
    for (const BubbleCell* const cell : BubbleField::getInstance()->getFieldCells()[std::size_t(row)])
        if (const rt::DisplayPtr square = cell == currentCell() ? nullptr : addPulsingSquare(cell))
            levelPart<Highlight>().rowSquares.push_back(square);
}

void SelectionCells::stopGroupSelection() {
    for (const rt::DisplayPtr& square : std::exchange(levelPart<Highlight>().rowSquares, {})) square->dispose();
}

} // namespace hollyfen
