#include "games/bubble/BubbleField.h"
#include "games/bubble/balls/BaseBall.h"

// What lies where, and the pictures of cells. Not built yet.
namespace hollyfen {

void BubbleField::createLayers() {
    _layerGround = rt::make<rt::Sprite>();
    _layerKeyCells = rt::make<rt::Sprite>();
    _layerTop = rt::make<rt::Sprite>();
    _layerGUI = rt::make<rt::Sprite>();
}

void BubbleField::placeLayers() {
    parent()->add(_layerTop);
    _layerTop->setPosition(x(), y());
}

rt::DisplayPtr BubbleField::addChildOnTop(rt::DisplayPtr object) { return _layerTop->add(std::move(object)); }
void BubbleField::putChildToLayer(rt::DisplayObject& object, rt::Sprite& layer, int) { layer.add(object.shared()); }
rt::Sprite& BubbleField::getForegroundCellsLayer(bool) { return *this; }
BubbleCellBackground* BubbleField::getCellBackground(const BubbleCell&) { return nullptr; }

BallPtr BubbleField::replaceBall(int column, int row, int type, int subtype) {
    if (const BallPtr old = getBallByPosition(column, row)) old->dispose();
    return addBall(column, row, type, subtype);
}

void BubbleField::setupStorageBall(StorageBall&) {}
void BubbleField::addKeyCellIcon(int, int) {}
void BubbleField::onRedrawCellsHandler(BubbleEvent*) {}

// Glass that has reached its last stage breaks by itself, once its picture has faded in.
void BubbleField::onRedrawGround(BubbleEvent& event) {
    if (event.cell->isGlassFull()) event.cell->updateGroundType();
}

} // namespace hollyfen
