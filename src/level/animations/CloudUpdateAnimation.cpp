#include "level/animations/CloudUpdateAnimation.h"

#include "assets/Root3dAsset.h"
#include "data/CellType.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_CLOUD);

constexpr double fadeSeconds = 0.4, grownScale = 1.2, fadedAlpha = 0.4;
constexpr rt::Point pictureOffset{-20, -15}; // top left corner of the picture, relative to the top left corner of the cell

} // namespace

// Called when a cloud on the field changes or disappears. Lets its old picture grow and fade. `stage`: code of the old cloud,
// CellType::CLOUD_1 to CLOUD_3. `x`, `y`: upper left corner of the cell.
void CloudUpdateAnimation::StartCloudUpdateAnimation(int stage, double x, double y) {
    // Find the old picture.
    const int pictureNumber = stage - CellType::CLOUD_1 + 1; // 1 to 3
    const rt::TexturePtr& texture = pictures.texture("Cloud_0" + std::to_string(pictureNumber));
    if (!texture) return container->dispose(); // there is nothing to show

    // Show the picture in the cell. The caller has already added `container` to the stage.
    const rt::Point centre{x + pictureOffset.x + texture->width() / 2, y + pictureOffset.y + texture->height() / 2};
    const auto picture = container->add(makeCentredPicture(texture, centre));

    // Let the picture grow and fade, and then remove it.
    rt::clock()
        .tween(picture.get(), fadeSeconds)
        .alphaTo(fadedAlpha)
        .scaleTo(grownScale)
        .onComplete([container = container.get()] { container->dispose(); });
}

} // namespace hollyfen
