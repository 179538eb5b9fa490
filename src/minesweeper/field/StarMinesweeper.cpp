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
constexpr double DELAY_TIME = 200, landingDelay = 150, maxRestTime = 1000; // milliseconds

// Limits the number of sounds and splashes, because dozens of stars can fly at the same time.
bool isEffectDue() {
    static double last = -DELAY_TIME;
    if (rt::gameMilliseconds() - last <= DELAY_TIME) return false;
    last = rt::gameMilliseconds();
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
    if (const double onScreen = parent()->toGlobal(point).y; onScreen > Dim::pixelHeight - lowerMargin)
        point.y = Dim::pixelHeight * point.y / onScreen - lowerMargin;
    return point;
}

void StarMinesweeper::showAnimation() {
    const rt::Point landing = landingPoint();
    rt::clock().tween(this, SHOW_TIME).moveXTo(landing.x);
    rt::clock().tween(this, SHOW_TIME_UP, rt::Ease::OutQuad).moveYTo(y() - TAKE_OFF_DISTANCE).onComplete([this, landing] {
        rt::clock().tween(this, SHOW_TIME - SHOW_TIME_UP, rt::Ease::OutBounce).moveYTo(landing.y);
        rt::timers().afterMilliseconds(landingDelay, this, [] {
            if (isEffectDue()) SoundManager::playSound(MSound::MINER_STAR);
        });
    });
    rt::clock().tween(this, SHOW_TIME, rt::Ease::InBounce).scaleTo(DEFAULT_SCALE).onComplete([this] {
        rt::timers().afterMilliseconds(maxRestTime * rt::visualRandom().fraction(), this, [this] {
            MinesweeperManager::activeGame() ? flyTo(MinesweeperGamePanel::getTargetPointStar()) : arrive();
        });
    });
}

void StarMinesweeper::flyTo(rt::Point target) {
    rt::clock().removeTweens(this);
    rt::clock().tween(this, COLLECT_TIME).moveTo(target.x, target.y).scaleTo(arrivalScale).onComplete([this] { arrive(); });
}

void StarMinesweeper::arrive() {
    if (isEffectDue()) {
        ParticleManager::createParticles(*parent(), ParticlesPreset::PRECIOUS_STARS_SPLASH, x(), y());
        SoundManager::playSound(MSound::GET_STAR_IN_MINESWEEPER +
                                std::to_string(int(std::ceil(2.5 * rt::visualRandom().fraction() + 0.4))));
    }
    dispatch(COMPLETE);
    dispose();
}

} // namespace hollyfen
