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

// Creates the picture of a cherry bomb with a burning fuse. Cherry bombs are the mines of the minesweeper mini-game.
void BombCherry::onCreated() {
    // The colours have the numbers from BLUE (1) to YELLOW (6). ANY means a random colour.
    long colour = colour_;
    if (colour_ == ANY) colour = BLUE + std::lround((YELLOW - BLUE) * rt::visualRandom().fraction());

    // Add the cherry, and the flame at the end of its fuse.
    const auto cherry =
        add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_MINESWEEPER, "CherryBomb_" + std::to_string(colour))));
    cherry->setScale(pictureScale);
    add(rt::make<CherryBombFire>())->setPosition(fuse.x, fuse.y);

    // The position of the bomb is the middle of the cherry.
    const rt::Point middle = cherry->bounds().centre();
    setPivot(middle.x, middle.y);

    setTouchable(false); // the bomb does not react to touches
}

} // namespace hollyfen
