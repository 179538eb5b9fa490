#include "level/field/SelectionCells.h"

#include "level/BubbleMain.h"
#include "level/LevelState.h"
#include "level/cells/BubbleCell.h"
#include "level/field/BubbleField.h"
#include "runtime/display/Picture.h"

namespace hollyfen {

namespace {

struct Highlight : LevelPart {
    std::shared_ptr<rt::Sprite> layer; // in the field, over the backs of the snowdrifts and under the pieces
    std::shared_ptr<rt::Quad> square;
    BubbleCell* cell = nullptr;
};

} // namespace

void SelectionCells::init() {
    Highlight& highlight = ofLevel<Highlight>();
    BubbleField* field = BubbleField::getInstance();
    highlight.layer = rt::make<rt::Sprite>();
    highlight.layer->setTouchable(false);
    field->addAt(highlight.layer, field->cells() ? field->indexOf(*field->cells()) + 1 : 0);
}

BubbleCell* SelectionCells::currentCell() { return ofLevel<Highlight>().cell; }

void SelectionCells::updateSingleSelection(BubbleCell* cell) {
    stopGroupSelection();
    Highlight& highlight = ofLevel<Highlight>();
    if (const auto old = std::exchange(highlight.square, nullptr)) old->dispose();
    highlight.cell = cell;
    if (!cell || cell->isClosed() || !highlight.layer) return;
    highlight.square = highlight.layer->add(rt::make<rt::Quad>(BubbleCell::CELL_SIZE, BubbleCell::CELL_SIZE, 0xffffff));
    highlight.square->setPosition(cell->getZeroPoint().x, cell->getZeroPoint().y);
    highlight.square->setAlpha(0);
    BubbleMain::levelClock()
        .tween(highlight.square.get(), SELECT_ANIM_DURATION / 2)
        .alpha(SELECTION_MAX_ALPHA)
        .repeat(0)
        .reverse();
}

void SelectionCells::stopGroupSelection() {} // only single cells are ever highlighted

} // namespace hollyfen
