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
constexpr int manyLayers = 8; // including the snow
constexpr double startHeightAboveScreen = 20, smallestScale = 0.15, largestScale = 0.3;
constexpr double maxFallDelay = 10, maxDrift = 1500, fallRotation = 10;
} // namespace

SnowAnimation::SnowAnimation(int flakesPerWave)
    : flakesPerWave_(flakesPerWave), layer_(rt::make<rt::Sprite>()),
      flakeTexture_(textureOf(Root3dAsset::ATLAS_PARTICLES, "particle_snow")) {
    layer_->setTouchable(false);
    rt::Sprite& screen = Root3d::instance->gameContainer();
    // The snow falls directly in front of the background. The screen does not tell how many of its layers belong to the
    // background, so guess: one layer, or two if there are many layers.
    screen.addAt(layer_, std::min(1, screen.childCount()));
    const bool hasManyLayers = screen.childCount() >= manyLayers;
    if (hasManyLayers) upLayer(); // in front of the second layer
    startWave();
    // Use rt::clock(), not rt::timers(). While the game is in the background, the flakes do not fall, but a timer would still
    // create new flakes.
    rt::clock().everySeconds(TIME_TO_CREATE, this, [this] { startWave(); });
}

void SnowAnimation::upLayer() {
    rt::Sprite* const screen = layer_->parent();
    if (!screen) return;
    const int topIndex = screen->childCount() - 1;
    screen->setIndexOf(*layer_, std::min(screen->indexOf(*layer_) + 1, topIndex));
}

// Lets a number of flakes fall. Uses flakes that have already fallen, and creates new flakes only if these are not enough.
void SnowAnimation::startWave() {
    for (int i = 0; i < flakesPerWave_; ++i) {
        rt::PicturePtr flake;
        if (fallenFlakes_.empty()) {
            flake = makeCentredPicture(flakeTexture_, {});
        } else {
            flake = fallenFlakes_.back()->sharedPointer<rt::Picture>();
            fallenFlakes_.pop_back();
        }
        layer_->add(flake);
        dropFlake(*flake);
    }
}

void SnowAnimation::dropFlake(rt::Picture& flake) {
    rt::Random& chance = rt::visualRandom();
    flake.setVisible(true);
    flake.setRotation(0);
    flake.setScale(chance.between(smallestScale, largestScale));
    flake.setPosition(chance.between(0, Dim::W_S) + flake.width() / 2, flake.height() / 2 - startHeightAboveScreen);
    rt::clock()
        .tween(&flake, TIME_TO_HIDE)
        .delay(chance.between(0, maxFallDelay))
        .moveTo(flake.x() + chance.between(-maxDrift, maxDrift), Dim::H_S)
        .rotateTo(fallRotation)
        .onComplete(this, [this, &flake] {
            flake.setVisible(false);
            fallenFlakes_.push_back(&flake);
        });
}

} // namespace hollyfen
