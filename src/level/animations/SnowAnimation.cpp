#include "level/animations/SnowAnimation.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dim.h"
#include "level/animations/PlayedClip.h"
#include "runtime/data/Random.h"
#include "toolkit/Root3d.h"

#include <algorithm>

namespace hollyfen {

namespace {
constexpr int crowdedScreen = 7; // if the screen has more layers than this, the snow is shown one layer closer to the front
constexpr double above = 20, smallest = 0.15, largest = 0.3;
constexpr double longestWait = 10, widestDrift = 1500, turn = 10;
} // namespace

SnowAnimation::SnowAnimation(int flakesPerWave)
    : flakesPerWave_(flakesPerWave), layer_(rt::make<rt::Sprite>()),
      picture_(textureOf(Root3dAsset::ATLAS_PARTICLES, "particle_snow")) {
    layer_->setTouchable(false);
    rt::Sprite& screen = Root3d::instance->gameContainer();
    screen.addAt(layer_, std::min(1, screen.childCount()));
    if (screen.childCount() > crowdedScreen) upLayer();
    wave();
    // Use rt::clock(), not rt::timers(). While the game is in the background, the flakes do not fall, but a timer would still
    // create new flakes.
    rt::clock().every(TIME_TO_CREATE, this, [this] { wave(); });
}

void SnowAnimation::upLayer() {
    if (rt::Sprite* const screen = layer_->parent())
        screen->setIndexOf(*layer_, std::min(screen->indexOf(*layer_) + 1, screen->childCount() - 1));
}

void SnowAnimation::wave() {
    for (int i = 0; i < flakesPerWave_; ++i) {
        if (fallen_.empty()) fallen_.push_back(layer_->add(centredPicture(picture_, {})).get());
        fall(*layer_->add(fallen_.back()->shared<rt::Picture>()));
        fallen_.pop_back();
    }
}

void SnowAnimation::fall(rt::Picture& flake) {
    rt::Random& chance = rt::visualRandom();
    flake.setVisible(true);
    flake.setRotation(0);
    flake.setScale(chance.between(smallest, largest));
    flake.setPosition(chance.between(0, Dim::W_S) + flake.width() / 2, flake.height() / 2 - above);
    rt::clock()
        .tween(&flake, TIME_TO_HIDE)
        .delay(chance.between(0, longestWait))
        .moveTo(flake.x() + chance.between(-widestDrift, widestDrift), Dim::H_S)
        .rotation(turn)
        .onComplete(this, [this, &flake] {
            flake.setVisible(false);
            fallen_.push_back(&flake);
        });
}

} // namespace hollyfen
