#include "toolkit/effects/AnimatedSprite.h"

namespace hollyfen {

void AnimatedSprite::setArmature(rt::ArmaturePtr armature) {
    armature_ = std::move(armature);
    if (armature_) add(armature_);
}

// Plays an animation of the figure. The animations are called states. `complete` is called when the animation has ended. `times`:
// how often the animation is played; 0: for ever; -1: as often as the skeleton file says.
void AnimatedSprite::playState(std::string_view state, std::function<void()> complete, int times) {
    // If the figure could not be loaded, there is no animation. Call `complete` anyway, because the game waits for it.
    if (!armature_) {
        const bool isEndless = times == 0; // an endless animation never calls `complete`
        if (complete && !isEndless) rt::clock().afterSeconds(0, this, std::move(complete));
        return;
    }

    // Store the new callback. onComplete() calls it when the animation has ended. If there is no new callback, do not remove the
    // old one: if the previous animation has not ended yet, the game still waits for its callback. It is then called at the end
    // of the new animation.
    if (complete) {
        completeHandler_ = std::move(complete);
        armature_->on(rt::Armature::COMPLETE, this, &AnimatedSprite::onComplete);
    }
    armature_->play(state, times);
}

void AnimatedSprite::onComplete() {
    armature_->off(rt::Armature::COMPLETE, this, &AnimatedSprite::onComplete);
    const auto handler = completeHandler_; // call a copy, because the callback may replace `completeHandler_`
    if (handler) handler();
}

void AnimatedSprite::replaceBonePicture(rt::Armature& armature, std::string_view bone, rt::DisplayObjectPtr display) {
    rt::DisplayObject* const current = armature.bonePicture(bone);
    if (current && current == display.get()) return;
    const rt::DisplayObjectPtr oldPicture =
        current ? current->sharedPointer() : nullptr; // keeps the old picture until it is disposed
    armature.setBonePicture(bone, std::move(display));
    if (oldPicture) oldPicture->dispose();
}

} // namespace hollyfen
