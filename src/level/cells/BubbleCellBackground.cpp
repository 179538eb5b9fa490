#include "level/cells/BubbleCellBackground.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "data/FieldMeasures.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/BallImage.h"
#include "level/cells/BubbleCell.h"
#include "level/cells/CloudCell.h"
#include "level/cells/SpiderCell.h"
#include "level/cells/SpiderWebCell.h"
#include "level/cells/SwampCell.h"
#include "level/cells/SwampGeneratorCell.h"
#include "runtime/anim/FrameClip.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_CRYSTALS_MAIN), effectPictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double cellSize = FieldMeasures::CELL_SIZE;
constexpr double bounceSeconds = 0.2, bounceScale = 1.2;
constexpr double fadeSeconds = 0.5, fadeScale = 1.5;
constexpr double overlayFrameRate = 15;
constexpr double flyingLeavesFrameRate = 24;
constexpr const char* flyingLeavesFramePrefix = "L-Bomb/leaves"; // in these frames, the leaves fly to the right

// The pictures of an overlay.
struct OverlayPictures {
    int overlay;
    const char* framePrefix; // first part of the pictures' names
    bool isAnimated = false; // true: the pictures are played once, to open a flower; false: only the first picture is shown
};
constexpr OverlayPictures overlayPictures[] = {
    {CellType::FLOWER_1, "flower_1_idle"},
    {CellType::FLOWER_2, "transform_1/flower_", true},
    {CellType::FLOWER_3, "transform_2/flower_", true},
    {CellType::FLOWER_RED_1, "flowerRed_1_idle"},
    {CellType::FLOWER_RED_2, "transform_1/flowerRed", true},
    {CellType::FLOWER_RED_3, "transform_2/flowerRed", true},
    {CellType::FLOWER_RED_4, "transform_3/flowerRed", true},
    {CellType::LEAVES_1, "leaves_1"},
    {CellType::LEAVES_2, "leaves_2"},
    {CellType::LEAVES_3, "leaves_3"},
    {CellType::MUSHROOM_1, "mushroom_1"},
    {CellType::MUSHROOM_2, "mushroom_2"},
    {CellType::MUSHROOM_3, "mushroom_3"},
    {CellType::MUSHROOM_4, "mushroom_4"},
    {CellType::MUSHROOM_5, "mushroom_5"},
};

constexpr int fadingObstacles[] = {CellType::FLOWER_3,        CellType::FLOWER_RED_4, CellType::CLOUD_3,
                                   CellType::SWAMP_GENERATOR, CellType::SPIDER_WEB,   CellType::SPIDER};

// Returns null if `overlayPictures` contains no pictures for this overlay.
rt::DisplayObjectPtr makeClip(int overlay) {
    const auto look = std::ranges::find(overlayPictures, overlay, &OverlayPictures::overlay);
    if (look == std::end(overlayPictures)) return nullptr;
    const auto clip = rt::make<rt::FrameClip>(pictures.frames(look->framePrefix), overlayFrameRate);
    clip->setLoop(false);
    if (look->isAnimated) rt::clock().add(*clip);
    return clip;
}

} // namespace

void BubbleCellBackground::onCreated() {
    setTouchable(false);
    cellForeground = makeForeground();
    if (!cellForeground) return;
    add(cellForeground);
    bounce();
}

// An overlay is something that lies on a cell, for example leaves or a cloud. Creates the picture of the overlay that this object
// shows. Returns null if there is no such picture.
rt::DisplayObjectPtr BubbleCellBackground::makeForeground() const {
    // These overlays have a class of their own. Their pictures already have the right size and position.
    switch (cellType) {
    case CellType::SWAMP: return rt::make<SwampCell>();
    case CellType::SWAMP_GENERATOR: return rt::make<SwampGeneratorCell>();
    case CellType::SPIDER_WEB: return rt::make<SpiderWebCell>();
    case CellType::SPIDER: return rt::make<SpiderCell>();
    default: break;
    }

    // All other overlays have pictures that are twice as large as a cell. Make them smaller, and put their middle into the middle
    // of the cell.
    const rt::DisplayObjectPtr view = BubbleCell::isCloudType(cellType) ? rt::make<CloudCell>(cellType) : makeClip(cellType);
    if (!view) return nullptr;
    view->setScale(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN);
    view->setPivot(cellSize, cellSize); // the middle of the large picture
    view->setPosition(cellSize / 2, cellSize / 2);
    return view;
}

// Lets the overlay grow and shrink back once.
void BubbleCellBackground::bounce() {
    rt::clock()
        .tween(cellForeground.get(), bounceSeconds)
        .scaleTo(bounceScale * cellForeground->scaleX())
        .repeat(2)
        .alternateDirection();
}

// Despite the name of its class, this object is the picture of an obstacle that covers a cell, for example leaves or a cloud.
// Called when the obstacle has changed or was removed. Lets the picture disappear, usually with an animation.
void BubbleCellBackground::animateDestroy() {
    const bool isFadingObstacle = std::ranges::find(fadingObstacles, cellType) != std::end(fadingObstacles);
    if (isFadingObstacle)
        growAndFade();
    else if (BubbleCell::isLeavesType(cellType))
        animateUpgradeLeaves(); // the leaves are torn off
    else if (cellType == CellType::SWAMP)
        removeSwamp();
    else
        dispose(); // all other obstacles disappear without an animation
}

// Called when the swamp on a cell was removed. Lets the picture of the swamp disappear: the picture becomes larger and fades.
void BubbleCellBackground::removeSwamp() {
    const auto reeds = std::dynamic_pointer_cast<SwampCell>(cellForeground);
    if (!reeds) return dispose(); // the reeds are already flying to the counter of a target
    reeds->playRemove([this] { dispose(); });
}

void BubbleCellBackground::growAndFade() {
    PivotPoint::center(*this);
    rt::clock().tween(this, fadeSeconds, rt::Ease::OutQuad).scaleTo(fadeScale * scaleX()).alphaTo(0).onComplete([this] {
        dispose();
    });
}

// This object shows the leaves on a cell. Called when the leaves were hit. Shows how they are torn off and fly away. Then this
// object disposes of itself.
void BubbleCellBackground::animateUpgradeLeaves() {
    // Remove the picture of the leaves.
    if (const auto leaves = std::exchange(cellForeground, nullptr)) leaves->dispose();

    // Get the pictures of the flying leaves. If they are missing, there is no animation.
    const std::vector<rt::TexturePtr>& frames = effectPictures.frames(flyingLeavesFramePrefix);
    if (frames.empty()) {
        Log::e(std::string("can not find Texture ") + flyingLeavesFramePrefix);
        return dispose();
    }

    // Play the animation once. Then dispose of this object.
    const auto flyingLeaves = playClip(*this, frames, flyingLeavesFrameRate, {cellSize / 2, cellSize / 4});
    flyingLeaves->setRotation(-std::numbers::pi / 2); // a quarter turn, so that the leaves fly up instead of to the right
    rt::clock().afterSeconds(flyingLeaves->totalSeconds(), this, [this] { dispose(); });
}

} // namespace hollyfen
