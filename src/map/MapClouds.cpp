#include "map/MapClouds.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "level/LevelPictures.h"
#include "map/Map.h"

#include <cmath>

namespace hollyfen {
namespace {

constexpr double overhang = 40; // pixels beyond the locations' pictures at both sides
constexpr double sway = 20, swaySeconds = 5;

} // namespace

MapClouds::MapClouds() : Picture(textureOf(Root3dAsset::TEXTURE_CLOUDS, Root3dAsset::TEXTURE_CLOUDS)) {}

void MapClouds::created() {
    constexpr rt::Rect size = Map::mapSize;
    setName("clouds");
    setTouchable(false);
    setPivot(size.width / 2, 0);
    setScale((size.width + 2 * overhang) / size.width * Dim::SOC_W / size.height);
    centre();
}

void MapClouds::centre() {
    setX(Dim::W_S / 2.0);
    Map::animationClock().removeTweens(this);
    Map::animationClock().tween(this, swaySeconds, rt::Ease::InOutQuad).x(x() - sway).repeat(0).reverse();
}

bool MapClouds::hasStrayed() const { return std::abs(x() - Dim::W_S / 2.0) > sway; }

} // namespace hollyfen
