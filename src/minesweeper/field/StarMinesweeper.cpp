#include "minesweeper/field/StarMinesweeper.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dim.h"
#include "base/PivotPoint.h"
#include "base/sound/SoundManager.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "minesweeper/MinesweeperManager.h"
#include "runtime/anim/Time.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <cmath>

namespace hollyfen {

namespace {

constexpr double START_SCALE = 0.1, DEFAULT_SCALE = 0.6, arrivalScale = 0.7 * DEFAULT_SCALE;
constexpr double SHOW_TIME = 0.9, SHOW_TIME_UP = 0.4, COLLECT_TIME = 0.2; // seconds
constexpr double TAKE_OFF_DISTANCE = 30, FALLING_DISTANCE = 90, DISTANCE_DISPERSAL = 80, lowerMargin = 25;
constexpr double DELAY_TIME = 200, landingDelay = 150, maxTimeOnGround = 1000; // milliseconds

// Must be called before each sound or splash. Returns false if the last one was less than DELAY_TIME ago, because dozens of stars
// can fly at the same time.
bool mayStartNextEffect() {
    static double lastEffectTime = -DELAY_TIME;
    if (rt::gameMilliseconds() - lastEffectTime <= DELAY_TIME) return false;
    lastEffectTime = rt::gameMilliseconds();
    return true;
}

} // namespace

std::shared_ptr<StarMinesweeper> StarMinesweeper::create(bool fromMine) {
    auto star = rt::make<StarMinesweeper>(textureOf(Root3dAsset::ATLAS_MINESWEEPER, fromMine ? "starRed" : "star"));
    PivotPoint::center(*star);
    star->setScale(START_SCALE);
    star->setTouchable(false);
    return star;
}

rt::Point StarMinesweeper::landingPoint() const {
    rt::Point point{x() + rt::visualRandom().between(-DISTANCE_DISPERSAL, DISTANCE_DISPERSAL),
                    y() + FALLING_DISTANCE * rt::visualRandom().between(1, 2)};
    const double pixelY = parent()->toGlobal(point).y;
    const bool isBelowScreen = pixelY > Dim::pixelHeight - lowerMargin;
    if (isBelowScreen) point.y = Dim::pixelHeight * point.y / pixelY - lowerMargin; // just above the lower edge of the screen
    return point;
}

// Called when a star jumps out of a cell. The star jumps up, falls to the ground and rests there for a moment. Then it flies to
// the player's score.
void StarMinesweeper::showAnimation() {
    // The following three animations start at the same time. First, the star moves sideways to the place where it lands.
    const rt::Point landing = landingPoint();
    rt::clock().tween(this, SHOW_TIME).moveXTo(landing.x);

    // Second, it moves up, and then falls and bounces. It makes a sound when it hits the ground.
    rt::clock().tween(this, SHOW_TIME_UP, rt::Ease::OutQuad).moveYTo(y() - TAKE_OFF_DISTANCE).onComplete([this, landing] {
        rt::clock().tween(this, SHOW_TIME - SHOW_TIME_UP, rt::Ease::OutBounce).moveYTo(landing.y);
        rt::timers().afterMilliseconds(landingDelay, this, [] {
            if (mayStartNextEffect()) SoundManager::playSound(MSound::MINER_STAR); // not for each star if many stars land
        });
    });

    // Third, it grows to its normal size. Then it rests for up to a second, and flies to the score. If the game has closed in the
    // meantime, the star disappears at once.
    rt::clock().tween(this, SHOW_TIME, rt::Ease::InBounce).scaleTo(DEFAULT_SCALE).onComplete([this] {
        rt::timers().afterMilliseconds(maxTimeOnGround * rt::visualRandom().fraction(), this, [this] {
            MinesweeperManager::activeGame() ? flyTo(MinesweeperGamePanel::getTargetPointStar()) : arrive();
        });
    });
}

void StarMinesweeper::flyTo(rt::Point target) {
    rt::clock().removeTweens(this);
    rt::clock().tween(this, COLLECT_TIME).moveTo(target.x, target.y).scaleTo(arrivalScale).onComplete([this] { arrive(); });
}

// Called when the star has reached the player's score. The star disappears.
void StarMinesweeper::arrive() {
    // Show a splash and play a sound, but not for each star if many stars arrive at the same time. There are three sounds.
    if (mayStartNextEffect()) {
        ParticleManager::createParticles(*parent(), ParticlesPreset::PRECIOUS_STARS_SPLASH, x(), y());
        const double random = 0.4 + 2.5 * rt::visualRandom().fraction(); // from 0.4 to 2.9
        const int soundNumber = int(std::ceil(random));                  // 1, 2 or 3, but 1 is less likely
        SoundManager::playSound(MSound::GET_STAR_IN_MINESWEEPER + std::to_string(soundNumber));
    }

    dispatch(ARRIVED); // tells the panel with the score that one star less is flying
    dispose();
}

} // namespace hollyfen
