#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "level/AtlasTextures.h"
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

void moveToTop(rt::DisplayObject& object) { object.parent()->setIndexOf(object, object.parent()->childCount() - 1); }

// Called when the snow on a cell may have changed. Replaces the picture of the snow. The snow consists of two parts: one lies in
// front of the piece, and one behind it. `side` tells which part is drawn: "front" or "back".
void drawSnow(rt::Sprite& layer, const BubbleCell& cell, const char* side) {
    // Let the old snow melt. Remove its name, so that childNamed() finds only the new snow next time.
    const std::string name = nameOf(cell) + "_snow";
    rt::DisplayObject* const oldSnow = layer.childNamed(name);
    if (oldSnow) {
        oldSnow->setName("");
        rt::clock().tween(oldSnow, meltSeconds).alphaTo(0).onComplete([oldSnow] { oldSnow->dispose(); });
    }
    if (!cell.isSnowCovered()) return;

    // Draw the new snow. There is a picture for each snow level.
    const auto newSnow = layer.add(rt::make<rt::Picture>(
        textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, fmt::format("snowdrift/{}_{}", side, cell.snowDepth()))));
    newSnow->setName(name);

    // Put the middle of its upper edge at the middle of the cell's upper edge.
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

rt::DisplayObjectPtr BubbleField::addChildOnTop(rt::DisplayObjectPtr object) { return layerTop_->add(std::move(object)); }

// Moves an object to another layer, for example a flying bug to the layer in front of all pieces. Its position on the screen does
// not change. `index`: its place in the drawing order of the layer; -1: in front of everything else.
void BubbleField::putChildToLayer(rt::DisplayObject& object, rt::Sprite& layer, int index) {
    // An object's position is relative to its layer. So convert the position.
    if (object.parent()) {
        const rt::Point place = object.parent()->localToOther(object.position(), layer);
        object.setPosition(place.x, place.y);
    }
    layer.addAt(object.sharedPointer(), index >= 0 ? index : layer.childCount()); // also removes it from the old layer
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
        for (BubbleCell* cell : row) drawCellView(*cell, DrawOrder::Front);
}

void BubbleField::onRedrawCellsHandler(BubbleEvent& event) {
    drawCellView(*event.cell, DrawOrder::Back); // behind the old overlay, which is still disappearing
}

void BubbleField::onRedrawGround(BubbleEvent& event) {
    CellGround* const view = groundViewOf(*event.cell);
    if (view && event.cell->isGlass())
        animateChangeGround(*view, *event.cell);
    else
        drawCellGroundView(*event.cell);
}

void BubbleField::drawCellView(BubbleCell& cell, DrawOrder depth) {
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

// Called when the glass on this cell has got more cracks, for example because of a match. Fades in the new cracks. If the glass
// is now full of cracks, it breaks afterwards. `view` is the picture of the glass.
void BubbleField::animateChangeGround(CellGround& view, BubbleCell& cell) {
    BubbleAnimator::setPaused(true); // no pieces fall until onCracksShown() is called

    // If the glass will break, the level must not end before that, because the player may need the broken glass to win.
    const bool willBreak = cell.isGlassFull();
    if (willBreak) addPendingWork(view);

    view.changeType(cell.getGroundType()); // the picture now has the new cracks
    view.setAlpha(glassStartAlpha);
    moveToTop(view);
    rt::clock().tween(&view, glassFadeSeconds).alphaTo(1).onComplete(this, [this, &view, &cell] { onCracksShown(view, cell); });
}

// Called when the new cracks in the glass have appeared. If the glass is full of cracks, it now breaks.
void BubbleField::onCracksShown(CellGround& view, BubbleCell& cell) {
    if (cell.isGlassFull()) cell.updateGroundType(); // breaks the glass
    removePendingWork(view);                         // the level no longer waits for this glass
    BubbleAnimator::setPaused(false);                // pieces can fall again, even if other glass is still cracking
}

// Called when the overlay of a cell may have changed. An overlay covers the cell, for example leaves or a cloud. Replaces the
// picture of the overlay. `depth` tells whether the new picture lies in front of all other overlays or behind them.
void BubbleField::drawCellContentView(BubbleCell& cell, DrawOrder depth) {
    // All overlays are in one layer. Move it in front of the pieces, because new pieces may have been added in front of it.
    rt::Sprite& layer = moveForegroundCellsLayerToTop();

    // Compare the overlay that the player sees with the new one. BLANK means that there is no overlay.
    auto* const oldView = static_cast<BubbleCellBackground*>(layer.childNamed(nameOf(cell)));
    const int oldCode = oldView ? oldView->cellType : CellType::BLANK;
    const int newCode = cell.getCellType();
    if (newCode == oldCode) return;

    // Let the old picture disappear.
    if (oldView) {
        oldView->setName(""); // so that childNamed() no longer finds the old picture
        moveToTop(*oldView);  // so that the player sees how it disappears
        oldView->animateDestroy();
    }

    // Add the new picture.
    if (newCode == CellType::BLANK) return;
    const auto newView = rt::make<BubbleCellBackground>(newCode);
    newView->setName(nameOf(cell));
    newView->setPosition(cell.getZeroPoint().x, cell.getZeroPoint().y);
    layer.addAt(newView, depth == DrawOrder::Back ? 0 : layer.childCount());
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

// Replaces the piece in a cell by a new piece, for example a tomato by a tomato with a bug. `type` and `subtype` describe the new
// piece.
BallPtr BubbleField::replaceBall(int column, int row, int type, int subtype) {
    // Remove the old piece.
    if (const BallPtr oldBall = getBallByPosition(column, row))
        oldBall->dispose();
    else
        Log::e(" Error: oldBall is NULL! ");

    // Add the new piece.
    BallPtr ball = addBall(column, row, type, subtype);
    cellAt(column, row).updateView(); // draws the cell's leaves or other obstacles in front of the new piece
    return ball;
}

// A storage is a basket, a cauldron or a pizza. It collects the pieces that the player matches beside it. Called when a new
// storage was added to the field. Completes the storage.
void BubbleField::setupStorageBall(StorageBall& storage) {
    // A large storage covers two by two cells. It is already in the upper left cell. Add a part of the storage to each of the
    // other three cells.
    const int x = int(storage.pos()->x), y = int(storage.pos()->y);
    if (storage.isLarge()) {
        for (const auto& [column, row] : {std::pair{x + 1, y}, {x, y + 1}, {x + 1, y + 1}}) {
            if (column == FIELD_SIZE || row == FIELD_SIZE) continue; // invalid level: no space for the whole piece
            const BallPtr part = addBall(column, row, BallType::STORAGE_PART);
            static_cast<StorageBallPart&>(*part).storageBall = &storage;
        }
    }

    // Find out which pieces the storage needs. If the level does not define this, the storage needs nothing.
    const LevelData::PieceStorage* const configInLevel = gameData.pieceStorageAt(*storage.pos());
    const LevelData::PieceStorage config = configInLevel ? *configInLevel : LevelData::PieceStorage{*storage.pos(), {}};

    // Write the needs to the log, for example "1":20,"4":20 for 20 pieces of type 1 and 20 pieces of type 4.
    const std::string key = std::to_string(x) + std::to_string(y); // identifies the storage
    std::string needsText;
    for (const auto& [type, count] : config.needs)
        needsText += fmt::format("{}\"{}\":{}", needsText.empty() ? "" : ",", type, count);
    Log::i(storage.isPizza() ? "Init pizza :" : "Init basket :", key, ":", "{" + needsText + "}");

    // Tell the storage what it needs.
    storage.init(key, config);
}

} // namespace hollyfen
