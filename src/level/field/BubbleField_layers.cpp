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
    snow.setName("");
    rt::clock().tween(&snow, meltSeconds).alphaTo(0).onComplete([&snow] { snow.dispose(); });
}

void moveToTop(rt::DisplayObject& object) { object.parent()->setIndexOf(object, object.parent()->childCount() - 1); }

void drawSnow(rt::Sprite& layer, const BubbleCell& cell, const char* side) {
    const std::string name = nameOf(cell) + "_snow";
    rt::DisplayObject* const old = layer.childNamed(name);
    if (old) melt(*old);
    if (!cell.isSnowCovered()) return;
    const auto drift = layer.add(rt::make<rt::Picture>(
        textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, fmt::format("snowdrift/{}_{}", side, cell.snowLevel()))));
    drift->setName(name);
    drift->setPivot(drift->localBounds().width / 2, 0);
    drift->setScale(atlasScale);
    drift->setPosition(cell.getCenterPoint().x, cell.getZeroPoint().y);
    if (old) moveToTop(*old); // the old snow melts in front of the new snow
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

rt::Sprite& BubbleField::getForegroundCellsLayer(bool top) {
    if (rt::DisplayObject* layer = childNamed(foregroundLayerName)) {
        if (top) moveToTop(*layer);
        return static_cast<rt::Sprite&>(*layer);
    }
    const auto layer = add(rt::make<rt::Sprite>());
    layer->setName(foregroundLayerName);
    layer->setTouchable(false);
    return *layer;
}

// -- Pictures of cells

BubbleCellBackground* BubbleField::getCellBackground(const BubbleCell& cell) {
    return static_cast<BubbleCellBackground*>(getForegroundCellsLayer(true).childNamed(nameOf(cell)));
}

void BubbleField::onRedrawCellsHandler(BubbleEvent* event) {
    if (event) return drawCellView(*event->cell, true);
    for (const auto& row : fieldCells_)
        for (BubbleCell* cell : row) drawCellView(*cell, false);
}

void BubbleField::onRedrawGround(BubbleEvent& event) { drawCellGroundView(*event.cell, true); }

void BubbleField::drawCellView(BubbleCell& cell, bool animate) {
    drawCellGroundView(cell);
    drawCellContentView(cell, animate);
    drawCellSnowView(cell);
}

void BubbleField::drawCellGroundView(BubbleCell& cell, bool animate) {
    auto* view = static_cast<CellGround*>(layerGround_->childNamed(nameOf(cell)));
    if (!view) {
        view = layerGround_->add(rt::make<CellGround>(cell.getGroundType())).get();
        view->setName(nameOf(cell));
        view->setPosition(cell.getZeroPoint().x, cell.getZeroPoint().y);
        view->setScale(atlasScale);
    } else if (animate && cell.isGlass()) {
        animateChangeGround(*view, cell);
    } else {
        view->changeType(cell.getGroundType());
    }
}

// Fades in the next stage of the glass. The turn waits until the fade has ended. If this is the last stage, the glass then
// breaks.
void BubbleField::animateChangeGround(CellGround& view, BubbleCell& cell) {
    BubbleAnimator::setPaused(true);
    view.changeType(cell.getGroundType());
    view.setAlpha(glassStartAlpha);
    moveToTop(view);
    if (cell.isGlassFull())
        addPendingWork(view); // the level must not end before the glass breaks, because the glass may be a target
    rt::clock().tween(&view, glassFadeSeconds).alphaTo(1).onComplete(this, [this, &view, &cell] {
        if (cell.isGlassFull()) cell.updateGroundType();
        removePendingWork(view);
        BubbleAnimator::setPaused(false);
    });
}

void BubbleField::drawCellContentView(BubbleCell& cell, bool animate) {
    rt::Sprite& layer = getForegroundCellsLayer(true);
    auto* const old = static_cast<BubbleCellBackground*>(layer.childNamed(nameOf(cell)));
    const int code = cell.getCellType();
    if (old ? old->cellType == code : code == CellType::BLANK) return;
    if (old) {
        old->setName(""); // so that childNamed() no longer finds the old picture
        moveToTop(*old);
        old->animateDestroy();
    }
    if (code == CellType::BLANK) return;
    const auto view = rt::make<BubbleCellBackground>(code);
    view->setName(nameOf(cell));
    view->setPosition(cell.getZeroPoint().x, cell.getZeroPoint().y);
    layer.addAt(view, animate ? 0 : layer.childCount()); // index 0: behind the old picture, which is still disappearing
}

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

BallPtr BubbleField::replaceBall(int column, int row, int type, int subtype) {
    if (const BallPtr old = getBallByPosition(column, row))
        old->dispose();
    else
        Log::e(" Error: oldBall is NULL! ");
    BallPtr ball = addBall(column, row, type, subtype);
    cellAt(column, row).updateView();
    return ball;
}

void BubbleField::setupStorageBall(StorageBall& storage) {
    const int x = int(storage.pos()->x), y = int(storage.pos()->y);
    if (storage.isLarge()) {
        for (const auto& [column, row] : {std::pair{x + 1, y}, {x, y + 1}, {x + 1, y + 1}}) {
            if (column == FIELD_SIZE || row == FIELD_SIZE) continue; // invalid level: no space for the whole piece
            const BallPtr part = addBall(column, row, BallType::STORAGE_PART);
            static_cast<StorageBallPart&>(*part).storageBall = &storage;
        }
    }
    const LevelData::Storage* const described = gameData.storageAt(*storage.pos());
    const LevelData::Storage config = described ? *described : LevelData::Storage{*storage.pos(), {}};
    const std::string key = std::to_string(x) + std::to_string(y);
    std::string needs;
    for (const auto& [type, count] : config.needs) needs += fmt::format("{}\"{}\":{}", needs.empty() ? "" : ",", type, count);
    Log::i(storage.isPizza() ? "Init pizza :" : "Init basket :", key, ":", "{" + needs + "}");
    storage.init(key, config);
}

} // namespace hollyfen
