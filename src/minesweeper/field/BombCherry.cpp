#include "minesweeper/field/BombCherry.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "level/balls/creatures/CherryBombFire.h"

#include <cmath>

namespace hollyfen {

namespace {
constexpr double pictureScale = 0.75;
constexpr rt::Point fuse{20, 10};
} // namespace

void BombCherry::onCreated() {
    long colour = colour_;
    if (colour_ == ANY) colour = BLUE + std::lround((YELLOW - BLUE) * rt::visualRandom().fraction());
    const auto cherry =
        add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MINESWEEPER, "CherryBomb_" + std::to_string(colour))));
    cherry->setScale(pictureScale);
    add(rt::make<CherryBombFire>())->setPosition(fuse.x, fuse.y);
    const rt::Point middle = cherry->bounds().centre();
    setPivot(middle.x, middle.y);
    setTouchable(false);
}

} // namespace hollyfen
