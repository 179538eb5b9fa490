#include "level/animations/ThrowSnowballAnimation.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "level/balls/BallImage.h"
#include "level/field/BubbleField.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

namespace {

constexpr double cellSize = BubbleCell::CELL_SIZE;
constexpr double flightSeconds = 0.5, riseTimeShare = 0.3, burstSeconds = 0.1;
constexpr double startDistance = 600, startY = BubbleField::FIELD_SIZE * cellSize / 2, arcHeight = 2 * cellSize;
constexpr double enlargedScale = 1.5, startAlpha = 0.5;

} // namespace

ThrowSnowballAnimation::ThrowSnowballAnimation(BubbleCell& target)
    : Picture(textureOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "snowball")), target_(target) {}

// Throws a snowball that covers a cell with snow. The snowball flies in an arc, from the side of the field that is nearer to the
// cell.
void ThrowSnowballAnimation::start() {
    const rt::Point end = target_.getCenterPoint();
    const bool fromRight = target_.x >= BubbleField::FIELD_SIZE / 2;

    // Place the snowball beside the field. At first, it is large and half transparent.
    setPivot(width() / 2, height() / 2);
    setScale(enlargedScale);
    setAlpha(startAlpha);
    setTouchable(false);
    setPosition(end.x + (fromRight ? startDistance : -startDistance), startY);
    BubbleField::getInstance()->add(sharedPointer());

    // Vertically, the snowball first rises to the top of the arc, and then falls to the cell.
    const double riseSeconds = flightSeconds * riseTimeShare, topOfArc = (startY + end.y) / 2 - arcHeight;
    rt::clock().tween(this, riseSeconds, rt::Ease::OutQuad).moveYTo(topOfArc);
    rt::clock().tween(this, flightSeconds - riseSeconds, rt::Ease::InQuad).moveYTo(end.y).delay(riseSeconds);

    // At the same time, the snowball flies sideways to the cell, shrinks to its normal size and leaves a trail. At the end,
    // land() covers the cell with snow.
    rt::clock()
        .tween(this, flightSeconds)
        .moveXTo(end.x)
        .scaleTo(1 / BallImage::TEXTURE_SCALE_ATLAS_MAIN)
        .alphaTo(1)
        .onUpdate([this] { ParticleManager::createParticles(*parent(), ParticlesPreset::SNOWBALL_TAIL, x(), y()); })
        .onComplete([this] { land(); });
}

// Called when a snowball has reached its cell. Covers the cell with snow, and lets the snowball burst.
void ThrowSnowballAnimation::land() {
    target_.applySnowball(); // also freezes the piece in this cell
    ParticleManager::createParticles(*parent(), ParticlesPreset::SNOWBALL_SPARKS, x(), y());

    // Let the snowball grow and fade quickly. Then it removes itself.
    rt::clock().tween(this, burstSeconds, rt::Ease::OutQuad).scaleTo(enlargedScale).alphaTo(0).onComplete([this] {
        const rt::DisplayObjectPtr self = sharedPointer(); // keeps this object alive: a listener of COMPLETE may release it
        dispatch(COMPLETE);                                // lets the next snowball fly
        dispose();
    });
}

} // namespace hollyfen
