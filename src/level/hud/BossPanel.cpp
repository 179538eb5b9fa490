#include "level/hud/BossPanel.h"

#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "level/AtlasTextures.h"
#include "level/BubbleMain.h"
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

constexpr double clipFrameRate = 12, clipScale = 0.9;
// Delay between the end of the "damage" animation and the normal picture. Without this delay, the normal picture would flicker
// between two hits.
constexpr double damageEndDelaySeconds = 0.1;
constexpr double footY = 40;                     // y of the boss's feet on the stand
constexpr int holdFrames = 11;                   // number of frames for which the boss holds his arm still after he has swung it
constexpr double shotStartHeightFraction = 0.35; // y at which a shot starts, as a fraction of the picture's height

} // namespace

// Called when a boss level opens. Puts the boss on his stand beside the field. Each clip is an animation that shows the whole
// boss, and only one of them is visible at a time.
BossPanel::BossPanel(rt::Sprite& bossStand) : bossStand_(bossStand), bossFeetPosition_{bossStand.width() / 2, footY} {
    // The boss shoots at the field.
    shootingClip_ = makeClip("shoot");
    shootingClip_->setVisible(false);

    // A collected item hits the boss. A moment after this animation, the boss looks normal again.
    damageClip_ = makeClip("damage");
    damageClip_->setVisible(false);
    damageClip_->setLoop(false);
    damageClip_->on(rt::FrameClip::COMPLETE, this, [this] {
        damageEndTimer_ = rt::clock().afterSeconds(damageEndDelaySeconds, this, [this] { endDamageAnimation(); });
    });

    // At all other times, the player sees the boss's mood. It gets worse while he loses health.
    setBossMood();
}

void BossPanel::removeBoss() {
    stopCallbacks();
    for (const Clip& clip : {moodClip_, damageClip_, shootingClip_}) clip->dispose();
    Root3dAsset::unloadAsset(Root3dAsset::ATLAS_BOSS);
}

// Creates one of the boss's animations and adds it to his stand. `frames` is the name of its pictures. The animation does not run
// yet.
BossPanel::Clip BossPanel::makeClip(const char* frames) {
    const Clip clip = bossStand_.add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_BOSS, frames), clipFrameRate));
    if (clip->frameCount() == 0) Log::e("[BossPanel] no frames named", frames);

    // Place the middle of the lower edge at the boss's feet. So he stands in the same place in all animations.
    const rt::Rect size = clip->localBounds();
    clip->setName(frames);
    clip->setPivot(size.centre().x, size.height);
    clip->setScale(clipScale);
    clip->setPosition(bossFeetPosition_.x, bossFeetPosition_.y);
    clip->setTouchable(false);
    return clip;
}

std::string BossPanel::shownClipName() const {
    if (damageClip_->isVisible()) return damageClip_->name();
    if (shootingClip_->isVisible()) return shootingClip_->name();
    return moodClip_->name();
}

// -- Moods

void BossPanel::replaceMoodClip(const char* frames) {
    if (moodClip_) moodClip_->dispose();
    moodClip_ = makeClip(frames);
    rt::clock().add(*moodClip_);
    updateMoodClipVisibility();
}

// Hides the mood while another animation shows the boss.
void BossPanel::updateMoodClipVisibility() {
    const bool isOtherClipVisible = shootingClip_->isVisible() || damageClip_->isVisible();
    moodClip_->setAlpha(isOtherClipVisible ? 0 : 1);
}

// Called when a collected item has hit the boss.
void BossPanel::updateBossImage() {
    const int health = BOSS_HP_100 - BubbleMain::getInstance()->gameState->score;
    while (mood_ + 1 < std::size(moods) && health <= moods[mood_ + 1].health) ++mood_;
    if (mood_ != shownMood_) isMoodChangePending_ = true; // the change is shown after the "damage" animation
    const bool isDamageClipRunning = damageClip_->isVisible() && !damageEndTimer_;
    if (!isDamageClipRunning) playDamageAnimation();
}

// Shows how the hit hurts the boss. If the animation of the previous hit has ended but is still visible, it starts again
// immediately.
void BossPanel::playDamageAnimation() {
    rt::clock().remove(std::exchange(damageEndTimer_, nullptr));
    damageClip_->setVisible(true);
    damageClip_->play();
    rt::clock().add(*damageClip_);
    updateMoodClipVisibility();
}

// When an item hits the boss, the "damage" animation shows how this hurts him. Called a moment after this animation, or when the
// boss begins to shoot. Hides the animation.
void BossPanel::endDamageAnimation() {
    // Cancel the timer that would call this function, and stop the animation.
    rt::clock().remove(std::exchange(damageEndTimer_, nullptr));
    damageClip_->stop();
    rt::clock().remove(*damageClip_);

    // Show the boss's mood again, unless he is shooting.
    damageClip_->setVisible(false);
    updateMoodClipVisibility();

    // If the hit has made the boss's mood worse, show this change now.
    if (isMoodChangePending_) {
        isMoodChangePending_ = false;
        playTransition();
    }
}

// Shows how the boss's mood gets worse. Then shows the new mood.
void BossPanel::playTransition() {
    replaceMoodClip(moods[mood_].transition);
    moodClip_->setLoop(false);
    moodClip_->on(rt::FrameClip::COMPLETE, this, &BossPanel::setBossMood);
}

void BossPanel::setBossMood() {
    replaceMoodClip(moods[mood_].frames);
    shownMood_ = mood_;
}

// -- Shots

void BossPanel::shoot() {
    elapsedFrames_ = 0;
    shootingClip_->goToFrame(0);
    shootingClip_->setVisible(true);
    endDamageAnimation();
    rt::stage().on(rt::DisplayObject::FRAME, this, &BossPanel::showNextShootingFrame);
}

// Called in every frame while the boss shoots. He swings his arm, holds it still, and swings it back.
void BossPanel::showNextShootingFrame() {
    // Calculate when each part of the movement ends. All times are numbers of frames since shoot() was called.
    const int swingFrames = std::max(0, shootingClip_->frameCount() - 1); // shoot() has already shown the first picture
    const int endOfHold = swingFrames + holdFrames, endOfSwingBack = endOfHold + swingFrames;

    const int frame = ++elapsedFrames_;
    if (frame <= swingFrames) {
        // The boss swings his arm.
        shootingClip_->goToFrame(frame);
    } else if (frame <= endOfHold) {
        // He holds his arm still. The shot starts at the beginning of this part.
        const bool hasArmJustStopped = frame == swingFrames + 1;
        if (hasArmJustStopped) BossHitManager::startShootAnimate(); // launches the shot
    } else if (frame <= endOfSwingBack) {
        // He swings his arm back. This part shows the same pictures in reverse order.
        shootingClip_->goToFrame(endOfSwingBack - frame);
    } else {
        // The movement is over. Show the boss as before the shot, and do not call this function any more.
        rt::stage().off(rt::DisplayObject::FRAME, this, &BossPanel::showNextShootingFrame);
        shootingClip_->setVisible(false);
        updateMoodClipVisibility();
    }
}

// -- Positions

rt::Point BossPanel::getTargetPoint() const { return moodClip_->toGlobal({moodClip_->width() / 2, moodClip_->height() / 2}); }

rt::Point BossPanel::getShotStartPoint() const {
    const rt::Rect size = shootingClip_->localBounds();
    return shootingClip_->toGlobal({size.width, shotStartHeightFraction * size.height});
}

} // namespace hollyfen
