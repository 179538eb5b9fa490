#include "minesweeper/boosters/BoosterAnimation.h"

#include "assets/Textures.h"
#include "base/Dim.h"
#include "base/PivotPoint.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/boosters/BoosterCursorView.h"
#include "level/boosters/SkelCat.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/boosters/BoosterIds.h"
#include "minesweeper/field/CellView.h"
#include "toolkit/Root3d.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

namespace {

constexpr double locustScale = 0.7, shakeScale = 1.01;

rt::Sprite& scene() { return Root3d::instance->gameContainer(); }

void shakeGround(rt::Point point) {
    PivotPoint::setToPoint(scene(), point);
    rt::clock().tween(&scene(), 0.1).scaleTo(shakeScale).onComplete([] {
        rt::clock().tween(&scene(), 0.3, rt::Ease::OutBounce).scaleTo(1);
    });
}

// Called when the magic wand, a booster, hits a cell of the minesweeper mini-game. Shows stars and a flash of light (a flare)
// there. They stay visible longer than the BoosterAnimation, so they must not be its children.
void showStarsAndFlare(rt::Point point) {
    for (int burst = 0; burst < 2; ++burst) // show twice as many stars as usual
        ParticleManager::createParticles(scene(), ParticlesPreset::WAND_STARS, point.x, point.y);

    // At first, the flare is small and almost invisible.
    rt::Picture* const flare =
        scene().add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_BOOSTER_PICK_NEW, "apply/flare_"))).get();
    PivotPoint::center(*flare);
    flare->setPosition(point.x, point.y);
    flare->setTouchable(false);
    flare->setAlpha(0.1);
    flare->setScale(0.2);

    // It grows and becomes bright. Then it fades out and is removed.
    rt::clock().tween(flare, 0.8).alphaTo(1).scaleTo(1.4).onComplete([flare] {
        rt::clock().tween(flare, 0.4).alphaTo(0).onComplete([flare] {
            Log::add("completeMagickEffect");
            flare->dispose();
        });
    });
}

} // namespace

// Called when the player uses a booster in the minesweeper mini-game. Plays the booster's animation. At its end,
// finishAndApplyBooster() calls `apply`, which lets the booster act on the `cells`.
void BoosterAnimation::startAnimation(int booster, ApplyEffect apply, BaseCell::Cells cells) {
    applyEffect_ = std::move(apply);
    cells_ = std::move(cells);
    if (cells_.empty()) return finishAndApplyBooster();

    switch (booster) {
    case magicWandBooster: return startHit();
    case locustBooster: return startJump();
    case catBooster: return playCatJump();
    default: return finishAndApplyBooster(); // the other boosters have no animation
    }
}

// Called when the player uses the magic wand, a booster of the minesweeper mini-game. Shows how the wand hits the selected cell.
void BoosterAnimation::startHit() {
    const auto wand = rt::make<SkelWand>();
    wand->setScale(Dim::shortToLongSideRatio()); // the wand is smaller on a long and narrow screen

    // Play the wand's animation. At its end, the ground shakes, and stars and a flash of light appear.
    playFigureAnimation(wand, targetCell().centrePointIn(*this), SkelObject::ACTION, [this] {
        const rt::Point point = targetCell().centrePointIn(scene());
        shakeGround(point);
        showStarsAndFlare(point);
    });
}

void BoosterAnimation::startJump() {
    const auto locust = rt::make<SkelLocust>();
    locust->setScale(locust->scaleX() * locustScale);
    const rt::Sprite& cells = *targetCell().parent();
    // The locust jumps along the whole row, so its `x` does not depend on the cell.
    const rt::Point start{MinesweeperManager::FIELD_X, targetCell().centrePointIn(cells).y};
    playFigureAnimation(locust, cells.localToOther(start, *this), SkelObject::ACTION);
}

void BoosterAnimation::playCatJump() {
    playFigureAnimation(rt::make<SkelCat>(), targetCell().centrePointIn(*this), SkelCat::CAT_JUMPIN);
    SoundManager::playSound(MSound::BOOSTER_CAT);
}

// Plays the animation of a booster in the minesweeper mini-game. For example, `figure` is a cat that jumps on the cell at
// `place`. `state` is the name of the animation. `atEnd` can add another effect when the animation has ended.
void BoosterAnimation::playFigureAnimation(const std::shared_ptr<SkelObject>& figure, rt::Point place, const char* state,
                                           std::function<void()> atEnd) {
    // Do not rotate the screen during the animation. If the player leaves the mini-game early, the loading screen allows
    // rotations again.
    Dim::autoOrient = false;

    // Show the figure. If the player has selected a cell, a picture of the booster is already on the field. The figure then
    // starts there and glides to `place`.
    add(figure)->setPosition(place.x, place.y);
    BoosterCursorView::slideInFromCursor(*figure);

    // After the animation, finishAndApplyBooster() removes this object and lets the booster act on the cells.
    figure->playState(state, [this, atEnd = std::move(atEnd)] {
        Dim::autoOrient = true;
        if (atEnd) atEnd();
        finishAndApplyBooster();
    });
}

void BoosterAnimation::finishAndApplyBooster() {
    dispose();
    applyEffect_(cells_);
}

} // namespace hollyfen
