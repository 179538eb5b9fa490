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

void CloudUpdateAnimation::StartCloudUpdateAnimation(int stage, double x, double y) {
    const int pictureNumber = stage - CellType::CLOUD_1 + 1; // 1 to 3
    const rt::TexturePtr& texture = pictures.texture("Cloud_0" + std::to_string(pictureNumber));
    if (!texture) return fadingCloud->dispose();
    const rt::Point centre{x + pictureOffset.x + texture->width() / 2, y + pictureOffset.y + texture->height() / 2};
    const auto cloud = fadingCloud->add(makeCentredPicture(texture, centre));
    rt::clock()
        .tween(cloud.get(), fadeSeconds)
        .alphaTo(fadedAlpha)
        .scaleTo(grownScale)
        .onComplete([fadingCloud = fadingCloud.get()] { fadingCloud->dispose(); });
}

} // namespace hollyfen
