#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "level/AtlasTextures.h"
#include "level/BubbleMain.h"
#include "level/animations/ShakyItemAnimation.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/balls/ExtraValueCounter.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"

#include <algorithm>
#include <numbers>

// Everything that a piece shows in addition to its image: shadow, aura, hint, badge and flash.
namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_CRYSTALS_MAIN), effectPictures(Root3dAsset::ATLAS_SUPER_EFFECTS);

constexpr double halfCell = BaseBall::SIZE / 2.0;
// shadowFractionInsideCell: the part of the shadow's height that lies inside the piece's cell. The rest reaches into the cell
// below.
constexpr double shadowScale = 0.5, shadowFractionInsideCell = 0.8;
constexpr double dizzyStarsFrameRate = 20;

constexpr double secondsBetweenShakes = 3;
// Longest random delay of a repeated shake, in milliseconds. Without this delay, all pieces of a hint would shake at the same
// time.
constexpr int longestShakeDelay = 300;

constexpr double growSeconds = 0.3, grownScale = 1.2;
constexpr rt::Point badgePosition{15, 15};

constexpr double flashStartScale = 0.2, flashPeakScale = 1.3, flashPeakAlpha = 0.8, flashEndAlpha = 0.1;
constexpr double flashGrowSeconds = 0.2, flashFadeSeconds = 0.4;

// Returns an animation that repeats endlessly, for example the glow around a special piece. Returns null if there are no frames.
// - rate: frames per second
// - at: position of the animation's centre
std::shared_ptr<rt::FrameClip> makeLoopingClip(const std::vector<rt::TexturePtr>& frames, double rate, double scale,
                                               rt::Point at) {
    if (frames.empty()) return nullptr;
    auto clip = rt::make<rt::FrameClip>(frames, rate);
    clip->setPivot(clip->localBounds().centre().x, clip->localBounds().centre().y);
    clip->setScale(scale);
    clip->setPosition(at.x, at.y);
    clip->setTouchable(false); // touches must reach the vegetable behind the clip
    rt::clock().add(*clip);    // starts the animation
    return clip;
}

} // namespace

struct BaseBall::AuraClip {
    const char* framePrefix;
    double frameRate, scale;
};
struct BaseBall::Aura {
    AuraClip back, front; // behind and in front of the piece
};

void BaseBall::addShadow() {
    shadow_ = rt::make<rt::Picture>(pictures.texture("shadow"));
    shadow_->setTouchable(false); // the shadow reaches into the cell below and must not intercept touches there
    shadow_->setPivot(shadow_->localBounds().centre().x, shadow_->localBounds().centre().y);
    shadow_->setScale(shadowScale);
    shadow_->setPosition(halfCell, SIZE - shadowFractionInsideCell * shadow_->height());
    addAt(shadow_, 0);
}

// -- Auras of special pieces

void BaseBall::addSuperAura() { addAura({.back = {"back/SuperVeg_back", 16, 1}, .front = {"front/SuperVeg_front", 20, 1}}); }
// T and L are the shapes of the matches that create a T bomb and an L bomb.
void BaseBall::addTAura() { addAura({.back = {"T-Bomb/back/", 20, 0.6}, .front = {"T-Bomb/front/", 20, 0.4}}); }
void BaseBall::addLAura() { addAura({.back = {"L-Bomb/back/back_", 20, 0.6}, .front = {"L-Bomb/new_front/", 18, 0.5}}); }

// An aura shows that a piece is special, for example a bomb. It consists of two animated clips: one behind the piece, and one in
// front of it. Adds both clips to the piece.
void BaseBall::addAura(const Aura& aura) {
    cleanAura(); // removes the previous aura

    // Create the two clips in the middle of the cell.
    const auto makeAuraClip = [](const AuraClip& clip) {
        return makeLoopingClip(effectPictures.frames(clip.framePrefix), clip.frameRate, clip.scale, {halfCell, halfCell});
    };
    backAura_ = makeAuraClip(aura.back);
    frontAura_ = makeAuraClip(aura.front);

    // Add the clips. The piece then has these parts, from back to front: back aura, shadow, image, front aura, and the badge with
    // the extra value.
    addObjectInFrontOfImage(frontAura_);
    addObjectBehindShadow(backAura_);
}

void BaseBall::addObjectInFrontOfImage(const rt::DisplayObjectPtr& object) {
    const bool hasImage = currentImage && currentImage->parent() == this;
    addAt(object, hasImage ? indexOf(*currentImage) + 1 : childCount());
}

void BaseBall::addObjectBehindShadow(const rt::DisplayObjectPtr& object) {
    const bool hasImage = currentImage && currentImage->parent() == this;
    addAt(object, hasImage ? std::max(0, indexOf(*currentImage) - 1) : 0); // the shadow is directly behind the image
}

// Removes the aura, and the picture that shows that lightning has struck the piece.
void BaseBall::cleanAura() {
    for (auto* aura : {&backAura_, &frontAura_})
        if (const auto clip = std::exchange(*aura, nullptr)) clip->dispose();
    if (rt::DisplayObject* charge = childNamed("charge")) {
        Log::w("Remove charge on clean aura");
        charge->dispose();
    }
}

// Lets stars circle around the piece, as if it were dizzy.
void BaseBall::addContusion() {
    if (dizzyStarsClip_) return;
    dizzyStarsClip_ = makeLoopingClip(effectPictures.frames("contusion_"), dizzyStarsFrameRate, 1, {halfCell, halfCell / 2});
    if (dizzyStarsClip_) add(dizzyStarsClip_);
}

// -- Hint

// Called to draw the player's attention to this piece, for example to show a possible move. Lets the piece shake every few
// seconds, until hideHint() is called.
void BaseBall::showHint() {
    if (isHintShown_ || !currentImage) return;

    // Ignore a piece that is being collected or is already shaking.
    const std::string& animation = currentImage->animationType;
    const bool isBusy = animation == BallImage::ANIMATION_DIE || animation == BallImage::ANIMATION_COLLECT ||
                        animation == BallImage::ANIMATION_HINT;
    if (isBusy) return;

    // Shake for the first time.
    isHintShown_ = true;
    shake();

    // Shake again every few seconds. Each time, wait for a short random time before, so that the pieces of a hint do not all
    // shake at the same moment.
    hintRepeatTimer_ = rt::clock().everySeconds(secondsBetweenShakes, this, [this] {
        rt::timers().cancel(shakeDelayTimer_);
        shakeDelayTimer_ =
            rt::timers().afterMilliseconds(rt::visualRandom().integerBelow(longestShakeDelay), this, [this] { shake(); });
    });
}

void BaseBall::hideHint() {
    if (!isHintShown_) return;
    rt::timers().cancel(shakeDelayTimer_);
    rt::clock().remove(std::exchange(hintRepeatTimer_, nullptr));
    isHintShown_ = false;
}

// Called every few seconds while the piece is part of a hint for the player. Shakes the piece once.
void BaseBall::shake() {
    if (!currentImage) return;

    // The animation shakes the piece's image. So if the piece has a new image, it also needs a new animation.
    const bool needsNewAnimation = !shakeAnimation_ || shakeAnimation_->item() != currentImage;
    if (needsNewAnimation) createShakeAnimation();

    shakeAnimation_->start();
    currentImage->animationType = BallImage::ANIMATION_HINT; // "hint" means that the image is shaking now
}

void BaseBall::createShakeAnimation() {
    shakeAnimation_ = std::make_shared<ShakyItemAnimation>(currentImage);
    shakeAnimation_->on(ShakyItemAnimation::COMPLETE, this, [this] {
        if (currentImage) currentImage->stopAnimation(); // `animationType` is ANIMATION_IDLE again
    });
}

void BaseBall::stopShaking() {
    hideHint();
    if (const auto shake = std::exchange(shakeAnimation_, nullptr)) shake->destroy();
    if (currentImage) currentImage->stopAnimation();
}

// -- Extra value

void BaseBall::setExtraValue(int value) { changeExtraValue(extraValue_, value); }
void BaseBall::setExtraValuePermanent(int value) { changeExtraValue(extraValuePermanent_, value); }

// The extra value makes the piece count as several pieces when it is collected. Sets this value and shows it. `storedValue`:
// either extraValue_, which the player's next match resets, or extraValuePermanent_, which the piece keeps.
void BaseBall::changeExtraValue(int& storedValue, int newValue) {
    if (newValue == storedValue) return;
    const int oldValue = std::exchange(storedValue, std::max(0, newValue));
    if (storedValue > oldValue)
        animateExtraValueGrow(); // the piece grows for a moment, and then shows the new value
    else
        updateExtraValueView(); // shows the new value at once
}

// Called when the extra value of the piece has changed. Shows it in a badge on the piece. For example, "+2" means that the piece
// counts as three pieces.
void BaseBall::updateExtraValueView() {
    // Without an extra value, there is no badge.
    if (extraValueTotal() == 0) {
        if (extraValueBadge_) extraValueBadge_->removeFromParent();
        return;
    }

    // Create the badge when it is needed for the first time.
    if (!extraValueBadge_) {
        extraValueBadge_ = rt::make<ExtraValueCounter>();
        extraValueBadge_->setPosition(badgePosition.x, badgePosition.y);
    }

    extraValueBadge_->setValue(extraValueTotal());
    add(extraValueBadge_); // also moves the badge in front of everything else on the piece
}

// Lets the piece's image grow and shrink again. When the image is largest, the badge shows the new extra value.
void BaseBall::animateExtraValueGrow() {
    rt::timers().afterMilliseconds(growSeconds * 1000, this, [this] { updateExtraValueView(); });
    if (currentImage)
        rt::clock().tween(currentImage.get(), growSeconds).scaleTo(grownScale).onComplete([image = currentImage.get()] {
            rt::clock().tween(image, growSeconds).scaleTo(1);
        });
}

// -- Flash

// Called when a piece disappears in a special way, for example when a snail eats it. Shows a flash at its place.
void BaseBall::addEffectPreciousCollect() {
    // The flash must outlive the piece. So add it to the piece's parent, not to the piece.
    if (!parent()) return;
    const rt::Point centre = localToOther({halfCell, halfCell}, *parent());
    ParticleManager::createParticles(*parent(), "setParamsDestroyBall", centre.x, centre.y);

    // Create the flash in the middle of the piece: small, bright and rotated by a random angle.
    const auto flash = rt::make<rt::Picture>(pictures.texture("ball_destroy"));
    flash->setPivot(flash->localBounds().centre().x, flash->localBounds().centre().y);
    flash->setPosition(centre.x, centre.y);
    flash->setRotation(rt::visualRandom().between(0, 2 * std::numbers::pi));
    flash->setScale(flashStartScale);
    flash->setBlend(rt::Blend::Screen);
    flash->setTouchable(false);
    parent()->add(flash);

    // Let the flash grow. Then it makes half a turn and fades, and is removed.
    BubbleMain::levelClock()
        .tween(flash.get(), flashGrowSeconds, rt::Ease::OutQuad)
        .scaleTo(flashPeakScale)
        .alphaTo(flashPeakAlpha)
        .onComplete([flash = flash.get()] {
            const double turned = flash->rotation() + std::numbers::pi;
            BubbleMain::levelClock().tween(flash, flashFadeSeconds).alphaTo(flashEndAlpha).rotateTo(turned).onComplete([flash] {
                flash->dispose();
            });
        });
}

} // namespace hollyfen
