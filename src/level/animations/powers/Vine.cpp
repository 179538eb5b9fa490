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

// Returns the horizontal scale at which the picture is as long as one cell.
double scaleOfOneCell(const rt::Picture& picture) {
    const rt::Rect size = picture.localBounds();
    return size.empty() ? 1 : cellSize / size.width;
}

constexpr int maxShortVineLength = 3;
constexpr double growSeconds = 0.15, shrinkSeconds = 0.35, slideSeconds = 0.1;
constexpr double leafFrameRate = 18, minLeafScale = 0.6, maxRotation = std::numbers::pi / 8, maxLeafShift = cellSize / 8;

} // namespace

rt::TexturePtr Vine::textureNamed(std::string_view name) { return pictures.texture(name); }

// Adds the picture with the small size that it has before it begins to grow.
void Vine::addShortPicture(const rt::PicturePtr& picture) {
    picture->setPivot(0, picture->localBounds().height / 2);
    picture->setScaleX(initialScaleX);
    picture->setScaleY(initialScaleY);
    add(picture);
}

// Lets the vine grow to its full length. Then it throws leaves, shrinks and disappears.
void Vine::spread() {
    const bool isLong = lengthInCells_ > maxShortVineLength;
    const auto body = rt::make<rt::Picture>(textureNamed(isLong ? "L-Bomb/vine_long" : "L-Bomb/vine_short"));
    addShortPicture(body);
    rt::clock()
        .tween(body.get(), growSeconds)
        .scaleXTo(lengthInCells_ * scaleOfOneCell(*body))
        .onComplete(this, [this, body = body.get()] {
            rt::clock().tween(body, shrinkSeconds, rt::Ease::InQuad).scaleXTo(initialScaleX).onComplete([body] {
                body->dispose();
            });
            const double leafSeconds = throwLeaves();
            rt::clock().afterSeconds(std::max(shrinkSeconds, leafSeconds), this, [this] { dispose(); });
            dispatch(COMPLETE);
        });
}

// Lets leaves fly away from each cell of the vine. Returns the duration of this animation in seconds.
double Vine::throwLeaves() {
    const auto leaves = add(rt::make<rt::Sprite>());
    double longestSeconds = 0;
    for (int i = 0; i < lengthInCells_; ++i) {
        const auto leaf = playClip(*leaves, pictures.frames("L-Bomb/leaves/"), leafFrameRate, {});
        leaf->setPivot(0, leaf->height() / 2);
        leaf->setScale(rt::visualRandom().between(minLeafScale, 1));
        leaf->setRotation(rt::visualRandom().between(-maxRotation, maxRotation));
        leaf->setPosition(i * cellSize, rt::visualRandom().between(-maxLeafShift, maxLeafShift));
        ParticleManager::createParticles(*leaves, ParticlesPreset::VINE_WOOD_SLIVER, leaf->x(), leaf->y());
        longestSeconds = std::max(longestSeconds, leaf->totalSeconds());
    }
    rt::clock().tween(leaves.get(), slideSeconds, rt::Ease::OutBack).moveXTo(cellSize);
    return longestSeconds;
}

void Vine::growAndFade(const rt::PicturePtr& picture, int cells, double seconds, double fadeSeconds) {
    addShortPicture(picture);
    const double oneCell = scaleOfOneCell(*picture);
    rt::clock()
        .tween(picture.get(), seconds)
        .scaleXTo(cells * oneCell)
        .onComplete([picture = picture.get(), endScale = (cells + 1) * oneCell, fadeSeconds] {
            rt::clock().tween(picture, fadeSeconds).scaleXTo(endScale).alphaTo(0).onComplete([picture] { picture->dispose(); });
        });
}

} // namespace hollyfen
