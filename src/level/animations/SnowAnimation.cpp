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
constexpr int manyLayersThreshold = 8; // including the snow
constexpr double startHeightAboveScreen = 20, smallestScale = 0.15, largestScale = 0.3;
constexpr double maxFallDelay = 10, maxDrift = 1500, fallRotation = 10;
} // namespace

// Lets snow fall over the whole screen. The flakes fall in waves, and each wave has `flakesPerWave` flakes.
SnowAnimation::SnowAnimation(int flakesPerWave)
    : flakesPerWave_(flakesPerWave), layer_(rt::make<rt::Sprite>()),
      flakeTexture_(textureOf(Root3dAsset::ATLAS_PARTICLES, "particle_snow")) {
    layer_->setTouchable(false); // the player can touch everything behind the snow

    // Put the snow in front of the background, but behind everything else. The background is usually the first layer of the
    // screen. On a screen with many layers, it consists of the first two layers.
    rt::Sprite& screen = Root3d::instance->gameContainer();
    screen.addAt(layer_, std::min(1, screen.childCount()));
    const bool hasManyLayers = screen.childCount() >= manyLayersThreshold;
    if (hasManyLayers) upLayer(); // moves the snow in front of the second layer

    // Start the first wave now, and another wave every ten seconds. Use rt::clock() for this, because it stands still while the
    // game is in the background. rt::timers() would continue to create flakes.
    dropFlakes();
    rt::clock().everySeconds(TIME_TO_CREATE, this, [this] { dropFlakes(); });
}

void SnowAnimation::upLayer() {
    rt::Sprite* const screen = layer_->parent();
    if (!screen) return;
    const int topIndex = screen->childCount() - 1;
    screen->setIndexOf(*layer_, std::min(screen->indexOf(*layer_) + 1, topIndex));
}

// Called every ten seconds while it snows. Lets a number of flakes fall.
void SnowAnimation::dropFlakes() {
    for (int i = 0; i < flakesPerWave_; ++i) {
        // Use a flake that has already fallen. It is still in the layer, but invisible. If there is none, create a new flake.
        rt::PicturePtr flake;
        if (fallenFlakes_.empty()) {
            flake = makeCentredPicture(flakeTexture_, {});
        } else {
            flake = fallenFlakes_.back()->sharedPointer<rt::Picture>();
            fallenFlakes_.pop_back();
        }

        layer_->add(flake); // in front of all other flakes
        dropFlake(*flake);
    }
}

// Lets a snowflake fall from the top to the bottom of the screen.
void SnowAnimation::dropFlake(rt::Picture& flake) {
    rt::Random& chance = rt::visualRandom();

    // Place the flake above the screen, with a random size.
    flake.setVisible(true);
    flake.setRotation(0);
    flake.setScale(chance.between(smallestScale, largestScale));
    flake.setPosition(chance.between(0, Dim::W_S) + flake.width() / 2, flake.height() / 2 - startHeightAboveScreen);

    // Let it fall after a random delay, so that the flakes do not all fall at the same time. The flake also drifts to one side
    // and turns.
    rt::clock()
        .tween(&flake, TIME_TO_HIDE)
        .delay(chance.between(0, maxFallDelay))
        .moveTo(flake.x() + chance.between(-maxDrift, maxDrift), Dim::H_S)
        .rotateTo(fallRotation)
        .onComplete(this, [this, &flake] {
            // The flake has reached the bottom. Keep it for the next wave.
            flake.setVisible(false);
            fallenFlakes_.push_back(&flake);
        });
}

} // namespace hollyfen
