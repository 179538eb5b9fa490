#include "level/hud/BossPanel.h"

#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "level/BubbleMain.h"
#include "level/LevelPictures.h"
#include "level/mechanics/BossHitManager.h"
#include "runtime/display/Stage.h"

#include <algorithm>

namespace hollyfen {

namespace {

// The boss's mood gets worse while he loses health. Each mood begins when his health has dropped to `health`.
struct Mood {
    int health;
    const char *frames, *transition; // names of two animations: the mood, and the change to this mood
};
constexpr Mood moods[] = {
    {BossPanel::BOSS_HP_100, "first_state", nullptr},
    {BossPanel::BOSS_HP_75, "second_state", "first_to_second"},
    {BossPanel::BOSS_HP_50, "third_state", "second_to_third"},
    {BossPanel::BOSS_HP_25, "fourth_state__birdies", "third_to_fourth"},
};

constexpr double clipRate = 12, clipScale = 0.9;
// Delay between the end of the "damage" animation and the normal picture. Without this delay, the normal picture would flicker
// between two hits.
constexpr double restSeconds = 0.1;
constexpr double footY = 40;          // y of the boss's feet on the stand
constexpr int heldFrames = 11;        // number of frames for which the boss holds his arm still after he has swung it
constexpr double muzzleHeight = 0.35; // y at which a shot starts, as a fraction of the picture's height

} // namespace

BossPanel::BossPanel(rt::Sprite& bossStand) : stand_(bossStand), bossPoint_{bossStand.width() / 2, footY} {
    shootClip_ = makeClip("shoot");
    shootClip_->setVisible(false);
    damageClip_ = makeClip("damage");
    damageClip_->setVisible(false);
    damageClip_->setLoop(false);
    damageClip_->on(rt::FrameClip::COMPLETE, this,
                    [this] { rest_ = rt::clock().after(restSeconds, this, [this] { finishDamage(); }); });
    setBossMood();
}

void BossPanel::derstructor() {
    end();
    for (const Clip& clip : {figure_, damageClip_, shootClip_}) clip->dispose();
    Root3dAsset::unloadAsset(Root3dAsset::ATLAS_BOSS);
}

BossPanel::Clip BossPanel::makeClip(const char* frames) {
    const Clip clip = stand_.add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_BOSS, frames), clipRate));
    if (clip->frameCount() == 0) Log::e("[BossPanel] no frames named", frames);
    const rt::Rect size = clip->localBounds();
    clip->setName(frames);
    clip->setPivot(size.centre().x, size.height);
    clip->setScale(clipScale);
    clip->setPosition(bossPoint_.x, bossPoint_.y);
    clip->setTouchable(false);
    return clip;
}

std::string BossPanel::shownClip() const {
    return (damageClip_->visible() ? damageClip_ : shootClip_->visible() ? shootClip_ : figure_)->name();
}

// -- Moods

void BossPanel::replaceFigure(const char* frames) {
    if (figure_) figure_->dispose();
    figure_ = makeClip(frames);
    rt::clock().add(*figure_);
    showFigureIfFree();
}

void BossPanel::showFigureIfFree() { figure_->setAlpha(shootClip_->visible() || damageClip_->visible() ? 0 : 1); }

void BossPanel::updateBossImage() {
    const int health = BOSS_HP_100 - BubbleMain::getInstance()->gdata->score;
    while (mood_ + 1 < std::size(moods) && health <= moods[mood_ + 1].health) ++mood_;
    if (mood_ != shownMood_) transformationPending_ = true;
    if (!damageClip_->visible() || rest_) playDamage();
}

void BossPanel::playDamage() {
    rt::clock().remove(std::exchange(rest_, nullptr));
    damageClip_->setVisible(true);
    damageClip_->play();
    rt::clock().add(*damageClip_);
    showFigureIfFree();
}

void BossPanel::finishDamage() {
    rt::clock().remove(std::exchange(rest_, nullptr));
    damageClip_->stop();
    rt::clock().remove(*damageClip_);
    damageClip_->setVisible(false);
    showFigureIfFree();
    if (std::exchange(transformationPending_, false)) playTransition();
}

void BossPanel::playTransition() {
    replaceFigure(moods[mood_].transition);
    figure_->setLoop(false);
    figure_->on(rt::FrameClip::COMPLETE, this, &BossPanel::setBossMood);
}

void BossPanel::setBossMood() {
    replaceFigure(moods[mood_].frames);
    shownMood_ = mood_;
}

// -- Shots

void BossPanel::shoot() {
    shootStep_ = 0;
    shootClip_->goTo(0);
    shootClip_->setVisible(true);
    finishDamage();
    rt::stage().on(rt::DisplayObject::FRAME, this, &BossPanel::stepShoot);
}

// Shows the next picture of the boss's swinging arm. After the last picture, the arm rests. Then the animation runs backwards.
void BossPanel::stepShoot() {
    const int last = std::max(0, shootClip_->frameCount() - 1), back = 2 * last + heldFrames;
    const int step = ++shootStep_;
    if (step > back) {
        rt::stage().off(rt::DisplayObject::FRAME, this, &BossPanel::stepShoot);
        shootClip_->setVisible(false);
        return showFigureIfFree();
    }
    shootClip_->goTo(std::min({step, last, back - step}));
    if (step == last + 1) BossHitManager::startShootAnimate();
}

// -- Positions

rt::Point BossPanel::getTargetPoint() const { return figure_->toGlobal({figure_->width() / 2, figure_->height() / 2}); }

rt::Point BossPanel::getShotStartPoint() const {
    const rt::Rect size = shootClip_->localBounds();
    return shootClip_->toGlobal({size.width, muzzleHeight * size.height});
}

} // namespace hollyfen
