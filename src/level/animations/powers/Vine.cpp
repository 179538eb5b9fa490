#include "level/animations/powers/Vine.h"

#include "assets/Root3dAsset.h"
#include "data/FieldMeasures.h"
#include "level/LevelPictures.h"
#include "level/animations/PlayedClip.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr LevelPictures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double initialScaleX = 0.05, initialScaleY = 0.5; // horizontal and vertical scale of the picture at the start
constexpr double cellSize = FieldMeasures::CELL_SIZE;

constexpr int maxShortVineLength = 3;
constexpr double growSeconds = 0.15, drawBackSeconds = 0.35, slideSeconds = 0.1;
constexpr double leafFrameRate = 18, minLeafScale = 0.6, maxRotation = std::numbers::pi / 8, maxLeafShift = cellSize / 8;

} // namespace

rt::TexturePtr Vine::textureNamed(std::string_view name) { return pictures.texture(name); }

double Vine::addPictureAndGetCellScale(const rt::PicturePtr& picture) {
    const rt::Rect size = picture->localBounds();
    picture->setPivot(0, size.height / 2);
    picture->setScaleX(initialScaleX);
    picture->setScaleY(initialScaleY);
    add(picture);
    return size.empty() ? 1 : cellSize / size.width;
}

void Vine::spread() {
    const auto body =
        rt::make<rt::Picture>(textureNamed(lengthInCells_ > maxShortVineLength ? "L-Bomb/vine_long" : "L-Bomb/vine_short"));
    rt::clock()
        .tween(body.get(), growSeconds)
        .scaleXTo(lengthInCells_ * addPictureAndGetCellScale(body))
        .onComplete(this, [this, body = body.get()] {
            rt::clock().tween(body, drawBackSeconds, rt::Ease::InQuad).scaleXTo(initialScaleX).onComplete([body] {
                body->dispose();
            });
            throwLeaves();
            dispatch(COMPLETE);
        });
}

void Vine::throwLeaves() {
    const auto leaves = add(rt::make<rt::Sprite>());
    double seconds = drawBackSeconds;
    for (int i = 0; i < lengthInCells_; ++i) {
        const auto leaf = playClip(*leaves, pictures.frames("L-Bomb/leaves/"), leafFrameRate, {});
        leaf->setPivot(0, leaf->height() / 2);
        leaf->setScale(rt::visualRandom().between(minLeafScale, 1));
        leaf->setRotation(rt::visualRandom().between(-maxRotation, maxRotation));
        leaf->setPosition(i * cellSize, rt::visualRandom().between(-maxLeafShift, maxLeafShift));
        ParticleManager::createParticles(*leaves, ParticlesPreset::VINE_WOOD_SLIVER, leaf->x(), leaf->y());
        seconds = std::max(seconds, leaf->totalSeconds());
    }
    rt::clock().tween(leaves.get(), slideSeconds, rt::Ease::OutBack).moveXTo(cellSize);
    rt::clock().afterSeconds(seconds, this, [this] { dispose(); });
}

void Vine::growAndFade(const rt::PicturePtr& picture, int cells, double seconds, double fadeSeconds) {
    const double cell = addPictureAndGetCellScale(picture);
    rt::clock()
        .tween(picture.get(), seconds)
        .scaleXTo(cells * cell)
        .onComplete([picture = picture.get(), longest = (cells + 1) * cell, fadeSeconds] {
            rt::clock().tween(picture, fadeSeconds).scaleXTo(longest).alphaTo(0).onComplete([picture] { picture->dispose(); });
        });
}

} // namespace hollyfen
