#include "level/animations/powers/Vine.h"

#include "assets/Root3dAsset.h"
#include "data/FieldMeasures.h"
#include "level/Textures.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

namespace {

constexpr LevelPictures pictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double startLength = 0.05, thickness = 0.5; // scales

} // namespace

rt::TexturePtr Vine::textureNamed(std::string_view name) { return pictures.one(name); }

void Vine::grow(const rt::PicturePtr& picture, int cells, double seconds, double fadeSeconds) {
    const rt::Rect size = picture->localBounds();
    if (size.empty()) return;
    picture->setPivot(0, size.height / 2);
    picture->setScaleX(startLength);
    picture->setScaleY(thickness);
    add(picture);
    const double cell = FieldMeasures::CELL_SIZE / size.width;
    rt::clock()
        .tween(picture.get(), seconds)
        .scaleX(cells * cell)
        .onComplete([picture = picture.get(), longest = (cells + 1) * cell, fadeSeconds] {
            rt::clock().tween(picture, fadeSeconds).scaleX(longest).alpha(0).onComplete([picture] { picture->dispose(); });
        });
}

} // namespace hollyfen
