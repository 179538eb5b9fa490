#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "level/LevelPictures.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/balls/storages/StorageBall.h"
#include "level/cells/BubbleCellBackground.h"
#include "level/cells/CellGround.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"

// The display layers and the pictures of the cells. The field finds a picture by its name, which starts with nameOf(cell).
namespace hollyfen {

namespace {

constexpr const char* foregroundLayerName = "spCellsForeground";
constexpr double atlasScale = 1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN;

// When the glass on a cell gets more cracks, its new image fades in for `glassFadeSeconds`, starting at the alpha
// `glassStartAlpha`.
constexpr double glassFadeSeconds = 0.5, glassStartAlpha = 0.4;
constexpr double meltSeconds = 0.7;

// A tray marks each cell where ingredients leave the field. Position of the tray, relative to the cell's top left corner:
constexpr rt::Point trayPosition{-17, -27};
constexpr double trayScale = 1.5 * atlasScale;

std::string nameOf(const BubbleCell& cell) { return fmt::format("cell_{}_{}", cell.x, cell.y); }

void melt(rt::DisplayObject& snow) {
    snow.setName(""); // so that childNamed() no longer finds this snow
    rt::clock().tween(&snow, meltSeconds).alphaTo(0).onComplete([&snow] { snow.dispose(); });
}

void moveToTop(rt::DisplayObject& object) { object.parent()->setIndexOf(object, object.parent()->childCount() - 1); }

// Replaces the picture of the snow on this cell. `side`: "front" or "back". The piece lies between these two parts of the snow.
void drawSnow(rt::Sprite& layer, const BubbleCell& cell, const char* side) {
    const std::string name = nameOf(cell) + "_snow";
    rt::DisplayObject* const oldSnow = layer.childNamed(name);
    if (oldSnow) melt(*oldSnow);
    if (!cell.isSnowCovered()) return;
    const auto newSnow = layer.add(rt::make<rt::Picture>(
        textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, fmt::format("snowdrift/{}_{}", side, cell.snowLevel()))));
    newSnow->setName(name);
    newSnow->setPivot(newSnow->localBounds().width / 2, 0);
    newSnow->setScale(atlasScale);
    newSnow->setPosition(cell.getCenterPoint().x, cell.getZeroPoint().y);
    if (oldSnow) moveToTop(*oldSnow); // the old snow melts in front of the new snow
}

} // namespace

// -- Layers

void BubbleField::createLayers() {
    for (rt::SpritePtr* layer : {&layerGround_, &layerKeyCells_, &layerTop_}) *layer = rt::make<rt::Sprite>();
    layerKeyCells_->setTouchable(false);
}

void BubbleField::placeLayers() {
    off(ADDED_TO_STAGE, this, &BubbleField::placeLayers);
    // Insert the ground layer behind the level's BubbleBackground, which lies directly behind the field.
    parent()->addAt(layerGround_, std::max(0, parent()->indexOf(*this) - 1));
    for (const rt::SpritePtr& layer : {layerKeyCells_, layerTop_}) parent()->add(layer);
    for (const rt::SpritePtr& layer : {layerGround_, layerKeyCells_, layerTop_}) layer->setPosition(x(), y());
}

rt::DisplayPtr BubbleField::addChildOnTop(rt::DisplayPtr object) { return layerTop_->add(std::move(object)); }

void BubbleField::putChildToLayer(rt::DisplayObject& object, rt::Sprite& layer, int index) {
    if (object.parent()) {
        const rt::Point place = object.parent()->convertPoint(object.position(), layer);
        object.setPosition(place.x, place.y);
    }
    layer.addAt(object.sharedPointer(), index >= 0 ? index : layer.childCount());
}

// Returns the layer with the pictures of all overlays, such as leaves and clouds. Creates the layer if it does not exist yet.
rt::Sprite& BubbleField::getForegroundCellsLayer() {
    if (rt::DisplayObject* layer = childNamed(foregroundLayerName)) return static_cast<rt::Sprite&>(*layer);
    const auto layer = add(rt::make<rt::Sprite>());
    layer->setName(foregroundLayerName);
    layer->setTouchable(false);
    return *layer;
}

// Moves the overlays in front of all pieces. Since the last call, new pieces may have been added in front of the overlays.
rt::Sprite& BubbleField::moveForegroundCellsLayerToTop() {
    rt::Sprite& layer = getForegroundCellsLayer();
    moveToTop(layer);
    return layer;
}

// -- Pictures of cells

// Returns the picture of the cell's overlay; null: the cell has no overlay.
BubbleCellBackground* BubbleField::getCellBackground(const BubbleCell& cell) {
    return static_cast<BubbleCellBackground*>(moveForegroundCellsLayerToTop().childNamed(nameOf(cell)));
}

void BubbleField::drawAllCells() {
    for (const auto& row : fieldCells_)
        for (BubbleCell* cell : row) drawCellView(*cell, OverlayDepth::Front);
}

void BubbleField::onRedrawCellsHandler(BubbleEvent& event) {
    drawCellView(*event.cell, OverlayDepth::Back); // behind the old overlay, which is still disappearing
}

void BubbleField::onRedrawGround(BubbleEvent& event) {
    CellGround* const view = groundViewOf(*event.cell);
    if (view && event.cell->isGlass())
        animateChangeGround(*view, *event.cell);
    else
        drawCellGroundView(*event.cell);
}

void BubbleField::drawCellView(BubbleCell& cell, OverlayDepth depth) {
    drawCellGroundView(cell);
    drawCellContentView(cell, depth);
    drawCellSnowView(cell);
}

CellGround* BubbleField::groundViewOf(const BubbleCell& cell) const {
    return static_cast<CellGround*>(layerGround_->childNamed(nameOf(cell)));
}

void BubbleField::drawCellGroundView(BubbleCell& cell) {
    if (CellGround* const oldView = groundViewOf(cell)) return oldView->changeType(cell.getGroundType());
    const auto view = layerGround_->add(rt::make<CellGround>(cell.getGroundType()));
    view->setName(nameOf(cell));
    view->setPosition(cell.getZeroPoint().x, cell.getZeroPoint().y);
    view->setScale(atlasScale);
}

// Called when the glass on this cell has got more cracks. Fades in the cracks. If the glass is full of cracks, it then breaks.
void BubbleField::animateChangeGround(CellGround& view, BubbleCell& cell) {
    BubbleAnimator::setPaused(true); // no pieces fall until the cracks are visible
    view.changeType(cell.getGroundType());
    view.setAlpha(glassStartAlpha);
    moveToTop(view);
    if (cell.isGlassFull()) addPendingWork(view); // the level does not end until the glass has broken
    rt::clock().tween(&view, glassFadeSeconds).alphaTo(1).onComplete(this, [this, &view, &cell] {
        if (cell.isGlassFull()) cell.updateGroundType(); // breaks the glass
        removePendingWork(view);                         // now the level can end
        BubbleAnimator::setPaused(false);                // now pieces can fall
    });
}

// Draws the cell's overlay, for example leaves or a cloud. If the overlay has changed, the old picture disappears with an
// animation.
void BubbleField::drawCellContentView(BubbleCell& cell, OverlayDepth depth) {
    rt::Sprite& layer = moveForegroundCellsLayerToTop();
    auto* const oldView = static_cast<BubbleCellBackground*>(layer.childNamed(nameOf(cell)));
    const int oldCode = oldView ? oldView->cellType : CellType::BLANK;
    const int newCode = cell.getCellType();
    if (newCode == oldCode) return;
    if (oldView) {
        oldView->setName(""); // so that childNamed() no longer finds the old picture
        moveToTop(*oldView);
        oldView->animateDestroy();
    }
    if (newCode == CellType::BLANK) return;
    const auto newView = rt::make<BubbleCellBackground>(newCode);
    newView->setName(nameOf(cell));
    newView->setPosition(cell.getZeroPoint().x, cell.getZeroPoint().y);
    layer.addAt(newView, depth == OverlayDepth::Back ? 0 : layer.childCount());
}

// Draws the snow on a cell: one part in front of the piece, and one part behind it.
void BubbleField::drawCellSnowView(BubbleCell& cell) {
    if (!layerCellsBack_) {
        layerCellsBack_ = rt::make<rt::Sprite>();
        addAt(layerCellsBack_, 0);
    }
    drawSnow(getForegroundCellsLayer(), cell, "front");
    drawSnow(*layerCellsBack_, cell, "back");
}

// Draws a tray at a cell where ingredients leave the field.
void BubbleField::addKeyCellIcon(int column, int row) {
    const auto tray =
        layerKeyCells_->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "keyCollectIngredients")));
    tray->setScale(trayScale);
    tray->setPosition(BaseBall::SIZE * column + trayPosition.x, BaseBall::SIZE * row + trayPosition.y);
}

// -- Pieces

// Replaces the cell's piece by a new piece.
BallPtr BubbleField::replaceBall(int column, int row, int type, int subtype) {
    if (const BallPtr oldBall = getBallByPosition(column, row))
        oldBall->dispose();
    else
        Log::e(" Error: oldBall is NULL! ");
    BallPtr ball = addBall(column, row, type, subtype);
    cellAt(column, row).updateView();
    return ball;
}

// Prepares a new storage (a basket, cauldron or pizza): adds its other three parts if it covers two by two cells, and tells it
// which pieces to collect.
void BubbleField::setupStorageBall(StorageBall& storage) {
    const int x = int(storage.pos()->x), y = int(storage.pos()->y);
    if (storage.isLarge()) {
        for (const auto& [column, row] : {std::pair{x + 1, y}, {x, y + 1}, {x + 1, y + 1}}) {
            if (column == FIELD_SIZE || row == FIELD_SIZE) continue; // invalid level: no space for the whole piece
            const BallPtr part = addBall(column, row, BallType::STORAGE_PART);
            static_cast<StorageBallPart&>(*part).storageBall = &storage;
        }
    }
    const LevelData::Storage* const configInLevel = gameData.storageAt(*storage.pos());
    const LevelData::Storage config = configInLevel ? *configInLevel : LevelData::Storage{*storage.pos(), {}};
    const std::string key = std::to_string(x) + std::to_string(y);
    std::string needsText; // for the log, for example "1":20,"4":20
    for (const auto& [type, count] : config.needs)
        needsText += fmt::format("{}\"{}\":{}", needsText.empty() ? "" : ",", type, count);
    Log::i(storage.isPizza() ? "Init pizza :" : "Init basket :", key, ":", "{" + needsText + "}");
    storage.init(key, config);
}

} // namespace hollyfen
