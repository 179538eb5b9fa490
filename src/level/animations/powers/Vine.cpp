#include "level/animations/powers/Vine.h"

#include "assets/Root3dAsset.h"
#include "data/FieldMeasures.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double initialScaleX = 0.05, initialScaleY = 0.5; // horizontal and vertical scale of the picture at the start
constexpr double cellSize = FieldMeasures::CELL_SIZE;

// Returns the horizontal scale at which the picture is as long as one cell.
double scaleForCellWidth(const rt::Picture& picture) {
    const rt::Rect size = picture.localBounds();
    return size.empty() ? 1 : cellSize / size.width;
}

constexpr int maxShortVineLength = 3;
constexpr double growSeconds = 0.15, shrinkSeconds = 0.35, slideSeconds = 0.1;
constexpr double leafFrameRate = 18, minLeafScale = 0.6, maxRotation = std::numbers::pi / 8, maxLeafShift = cellSize / 8;

} // namespace

rt::TexturePtr Vine::textureNamed(std::string_view name) { return pictures.texture(name); }

// Called before the picture of a vine begins to grow. Adds the picture in its small starting size.
void Vine::addPictureAtStartSize(const rt::PicturePtr& picture) {
    picture->setPivot(0, picture->localBounds().height / 2); // the left end stays in its place when the picture grows
    picture->setScaleX(initialScaleX);
    picture->setScaleY(initialScaleY);
    add(picture);
}

// Lets a vine grow over a line of cells. When it has reached its full length, it throws leaves, shrinks and disappears.
void Vine::spread() {
    // There is one picture for short vines and one for long vines. Both are very short at first.
    const bool isLong = lengthInCells_ > maxShortVineLength;
    const auto body = rt::make<rt::Picture>(textureNamed(isLong ? "L-Bomb/vine_long" : "L-Bomb/vine_short"));
    addPictureAtStartSize(body);

    // Let the picture grow to the length of the vine.
    rt::clock()
        .tween(body.get(), growSeconds)
        .scaleXTo(lengthInCells_ * scaleForCellWidth(*body))
        .onComplete(this, [this, body = body.get()] {
            // The vine has its full length. Let it shrink and throw leaves at the same time.
            rt::clock().tween(body, shrinkSeconds, rt::Ease::InQuad).scaleXTo(initialScaleX).onComplete([body] {
                body->dispose();
            });
            const double leafSeconds = throwLeaves();

            // Remove the vine when both have ended.
            rt::clock().afterSeconds(std::max(shrinkSeconds, leafSeconds), this, [this] { dispose(); });

            // Already now, tell the listeners that the vine has reached its full length.
            dispatch(COMPLETE);
        });
}

// Called when a vine has reached its full length. Lets leaves fly away from each cell of the vine. Returns how long this takes,
// in seconds.
double Vine::throwLeaves() {
    const auto leaves = add(rt::make<rt::Sprite>());
    double longestSeconds = 0;
    for (int i = 0; i < lengthInCells_; ++i) {
        // Play the animation of a leaf in this cell. The size, the angle and the height are random.
        const auto leaf = playClip(*leaves, pictures.frames("L-Bomb/leaves/"), leafFrameRate, {});
        leaf->setPivot(0, leaf->height() / 2);
        leaf->setScale(rt::visualRandom().between(minLeafScale, 1));
        leaf->setRotation(rt::visualRandom().between(-maxRotation, maxRotation));
        leaf->setPosition(i * cellSize, rt::visualRandom().between(-maxLeafShift, maxLeafShift));

        // Add some splinters of wood.
        ParticleManager::createParticles(*leaves, ParticlesPreset::VINE_WOOD_SLIVER, leaf->x(), leaf->y());
        longestSeconds = std::max(longestSeconds, leaf->totalSeconds());
    }

    // Meanwhile, all leaves together slide along the vine by one cell.
    rt::clock().tween(leaves.get(), slideSeconds, rt::Ease::OutBack).moveXTo(cellSize);
    return longestSeconds;
}

// Called for each picture of a ray, which an L bomb shoots when it explodes. Lets the picture grow, then fade and disappear.
// - cells: the length to which the picture grows, in cells
// - seconds: duration of this growth
// - fadeSeconds: duration of the fading
void Vine::growAndFade(const rt::PicturePtr& picture, int cells, double seconds, double fadeSeconds) {
    addPictureAtStartSize(picture); // at first, the picture is very short

    // Let the picture grow to its length. While it fades, it goes on growing by one more cell, so that the ray does not stop
    // suddenly.
    const double oneCell = scaleForCellWidth(*picture);
    rt::clock()
        .tween(picture.get(), seconds)
        .scaleXTo(cells * oneCell)
        .onComplete([picture = picture.get(), endScale = (cells + 1) * oneCell, fadeSeconds] {
            rt::clock().tween(picture, fadeSeconds).scaleXTo(endScale).alphaTo(0).onComplete([picture] { picture->dispose(); });
        });
}

} // namespace hollyfen
