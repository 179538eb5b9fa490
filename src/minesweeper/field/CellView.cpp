#include "minesweeper/field/CellView.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/PivotPoint.h"
#include "base/sound/SoundManager.h"
#include "level/cells/SwampCell.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/field/BombCherry.h"
#include "toolkit/TextFieldUni.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

namespace {

constexpr double cellSide = MinesweeperManager::DEFAULT_SIZE_CELL;
constexpr rt::Point middle{cellSide / 2, cellSide / 2};
constexpr rt::Rect touchArea{1, 1, cellSide, cellSide};
constexpr double openSeconds = 0.2, coverGrowthOnOpening = 1.5, blinkAlpha = 0.2, mineMarkAlpha = 0.3;
constexpr double cherryScale = 0.6;
constexpr double numberBoxSize = 70, numberFontSize = 50, numberOutlineWidth = 4;
constexpr int alarmingCount = 4;
constexpr double reedsWidth = 1.1 * cellSide; // larger reeds would hide the numbers of the neighbouring cells
constexpr double leavesWidth = 1.2 * cellSide;

rt::PicturePtr pictureOf(const char* name) { return rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MINESWEEPER, name)); }

// Returns a picture in the middle of a cell. `name` is the picture's name in the atlas.
rt::PicturePtr centredPicture(const char* name) {
    auto picture = pictureOf(name);
    picture->setName(name);
    PivotPoint::center(*picture); // from now on, the picture's position is the position of its centre
    picture->setPosition(middle.x, middle.y);
    return picture;
}

void disposeLayer(const rt::Weak<rt::DisplayObject>& layer) {
    if (layer) layer->dispose();
}

} // namespace

void CellView::updatePos(int column, int row, double scale) {
    posOnField_ = {double(column), double(row)};
    setPosition(column * cellSide * scale, row * cellSide * scale);
}

rt::Point CellView::centrePointIn(const rt::DisplayObject& space) const { return localToOther(middle, space); }

rt::DisplayObject* CellView::hitTest(rt::Point local) { return canBeHit() && touchArea.contains(local) ? this : nullptr; }

// -- layers

// Stores what this cell must show, but does not change the picture yet. The next call of redraw() shows it. `adjacentMines`: the
// number of mines next to this cell.
void CellView::updateParamView(bool isMine, bool isClosed, int adjacentMines) {
    hasMine_ = isMine;
    closed_ = isClosed;
    adjacentMines_ = adjacentMines;
}

void CellView::updateView(bool isMine, bool isClosed, int adjacentMines) {
    updateParamView(isMine, isClosed, adjacentMines);
    redraw();
}

// Shows the cell's current state. A closed cell has a cover. An open cell shows its mine or the number of adjacent mines.
void CellView::redraw() {
    // Remove the pictures that an earlier state, an explosion or a hint has left in this cell. These members are weak pointers,
    // so they become null when their pictures are disposed.
    for (const Layer& layer : {mineCountText_, grass_, bombIcon_, cherryBomb_}) disposeLayer(layer);

    // Create what is missing: the cover of a closed cell, and the invisible area that reacts to touches. A closed cell shows
    // nothing else.
    if (closed_ && !cover_) createCover();
    if (!touchQuad_) createTouchQuad();
    if (closed_) return;

    // The cell is open. Remove its cover. Show its mine, or the number of adjacent mines on a patch of grass. Without adjacent
    // mines, the cell is empty.
    disposeLayer(cover_);
    if (hasMine_) {
        bombIcon_ = add(centredPicture("bomb_icon")).get();
        bombIcon_->setHeight(cellSide);
        bombIcon_->setScaleX(bombIcon_->scaleY()); // keeps the proportions of the picture
    } else if (adjacentMines_ > 0) {
        createMineCountText();
        const auto grass = pictureOf("BackGrass");
        grass->setWidth(cellSide);
        grass->setHeight(cellSide);
        addAt(grass, 0); // behind the number
        grass_ = grass.get();
    }
}

// Covers the closed cell with reeds or leaves, so that the player does not see what is below.
void CellView::createCover() {
    const bool isLeaves = coverType_ == TOP_LAYER_TYPE_LEAVES; // otherwise, the cover is made of reeds
    const rt::DisplayObjectPtr cover = add(isLeaves ? rt::DisplayObjectPtr(centredPicture("leaves_1")) : rt::make<SwampCell>());

    // Make the cover slightly wider than the cell.
    const double width = isLeaves ? leavesWidth : reedsWidth;
    const double unscaledWidth = cover->width(); // 0 if the cover's picture could not be loaded
    cover->setScale(unscaledWidth > 0 ? width / unscaledWidth : 0);

    // In the middle of the cell, the cover would extend below the cell by `overhang`. So move it up: reeds until they stand on
    // the cell's lower edge, and leaves only half as far.
    const double overhang = (cover->height() - cellSide) / 2;
    const double moveUp = isLeaves ? overhang / 2 : overhang;
    cover->setPosition(middle.x, middle.y - moveUp);
    cover_ = cover.get();
}

// Shows the number of mines next to this cell. From 4 mines on, the number is red with a white outline. Smaller numbers are white
// with a dark outline.
void CellView::createMineCountText() {
    const bool alarming = adjacentMines_ >= alarmingCount;
    const auto number = rt::make<TextFieldUni>(numberBoxSize, numberBoxSize, std::to_string(adjacentMines_));
    number->setFormat({.size = numberFontSize,
                       .color = alarming ? 0xc70000u : 0xffffffu,
                       .align = rt::Align::Center,
                       .verticalAlign = rt::Align::Center});
    number->setEffects(
        {{.kind = rt::TextEffect::Kind::Outline, .color = alarming ? 0xffffffu : 0x493e29u, .blurX = numberOutlineWidth}});
    addAt(number, 0); // behind everything else in this cell
    mineCountText_ = number.get();
}

// Adds an invisible area that reacts to touches. For testers, the area marks mines in red.
void CellView::createTouchQuad() {
    touchQuad_ = add(rt::make<rt::Quad>(touchArea.width, touchArea.height, hasMine_ ? 0xff0000 : 0x00ff00)).get();
    touchQuad_->setPosition(touchArea.x, touchArea.y);
    touchQuad_->setAlpha(MinesweeperManager::marksMines && hasMine_ ? mineMarkAlpha : 0);
}

void CellView::createBomb() {
    cherryBomb_ = add(rt::make<BombCherry>()).get();
    cherryBomb_->setScale(cherryScale);
    cherryBomb_->setPosition(middle.x, middle.y);
}

// -- animations

// Called when the cell opens. Removes the cover with an animation, and then calls `uncovered`.
void CellView::animateOpen(std::function<void()> uncovered) {
    // If the mine in this cell has exploded, the player has lost the game. So do not call `uncovered`, which continues the game.
    const bool hasExploded = !cover_; // an explosion removes the cover at once
    if (hasExploded) return;

    rt::clock().removeTweens(cover_.get()); // stops the animation of showHint(), which may still change the cover

    // Let the cover grow and fade out. Then show what is below it.
    rt::clock()
        .tween(cover_.get(), openSeconds)
        .scaleTo(coverGrowthOnOpening * cover_->scaleX())
        .alphaTo(0)
        .onComplete(this, [this, uncovered = std::move(uncovered)] {
            redraw();
            uncovered();
        });

    // Meanwhile, play a sound, and let the player's stars jump out of the cell. Mines release their stars only when the player
    // wins.
    SoundManager::playSound(hasMine_ ? MSound::MINER_BOMB : MSound::MINER_OPEN);
    if (!hasMine_) letStarsJumpOut();
}

void CellView::letStarsJumpOut() const {
    if (MinesweeperGamePanel* const panel = MinesweeperGamePanel::currentInstanse)
        panel->addStars(toGlobal(middle), MinesweeperManager::getStarsCell(posOnField_), hasMine_);
}

void CellView::showHint() {
    if (!closed_ || !cover_) return;
    hasMine_ ? createBomb() : createMineCountText();
    add(cover_->sharedPointer()); // moves the cover to the front again
    rt::clock().tween(cover_.get(), HIDE_TIME).alphaTo(blinkAlpha).repeat(2, DELAY_TIME).alternateDirection();
}

void CellView::explode() {
    if (cherryBomb_ || !hasMine_) return;
    closed_ = false;
    for (const Layer& layer : {cover_, bombIcon_, mineCountText_}) disposeLayer(layer);
    createBomb();
    if (parent()) ParticleManager::createParticles(*parent(), ParticlesPreset::DESTROY_T_BOMB, x() + middle.x, y() + middle.y);
}

} // namespace hollyfen
