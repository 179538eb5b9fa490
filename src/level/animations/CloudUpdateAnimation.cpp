#include "level/animations/CloudUpdateAnimation.h"

#include "assets/Root3dAsset.h"
#include "data/CellType.h"
#include "level/LevelPictures.h"
#include "level/animations/PlayedClip.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

namespace {

constexpr LevelPictures pictures(Root3dAsset::ATLAS_CLOUD);

constexpr double fadeSeconds = 0.4, grownScale = 1.2, fadedAlpha = 0.4;
constexpr rt::Point pictureOffset{-20, -15}; // top left corner of the picture, relative to the top left corner of the cell

} // namespace

// Shows the old picture of the cloud in `container`, which the caller has already added to the stage.
void CloudUpdateAnimation::StartCloudUpdateAnimation(int stage, double x, double y) {
    const int pictureNumber = stage - CellType::CLOUD_1 + 1; // 1 to 3
    const rt::TexturePtr& texture = pictures.texture("Cloud_0" + std::to_string(pictureNumber));
    if (!texture) return container->dispose();
    const rt::Point centre{x + pictureOffset.x + texture->width() / 2, y + pictureOffset.y + texture->height() / 2};
    const auto picture = container->add(makeCentredPicture(texture, centre));
    rt::clock()
        .tween(picture.get(), fadeSeconds)
        .alphaTo(fadedAlpha)
        .scaleTo(grownScale)
        .onComplete([container = container.get()] { container->dispose(); });
}

} // namespace hollyfen
