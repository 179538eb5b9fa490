#include "toolkit/effects/AnimatedSprite.h"

namespace hollyfen {

void AnimatedSprite::setArmature(rt::ArmaturePtr armature) {
    armature_ = std::move(armature);
    if (!armature_) return;
    add(armature_);
    armature_->on(rt::Armature::COMPLETE, this, &AnimatedSprite::onComplete); // sent when an animation has ended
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

    // onComplete() calls the callback when the animation has ended. If there is no new callback, keep the old one, because the
    // game may still wait for it.
    if (complete) completeHandler_ = std::move(complete);
    armature_->play(state, times);
}

void AnimatedSprite::onComplete() {
    // Forget the callback before it is called, because it may start the next animation with a new callback.
    const auto handler = std::exchange(completeHandler_, nullptr);
    if (handler) handler();
}

void AnimatedSprite::replaceBonePicture(rt::Armature& armature, std::string_view bone, rt::DisplayObjectPtr display) {
    rt::DisplayObject* const current = armature.bonePicture(bone);
    if (current && current == display.get()) return;
    // setBonePicture() releases the old picture. Keep a pointer to the old picture, because dispose() must still be called.
    const rt::DisplayObjectPtr oldPicture = current ? current->sharedPointer() : nullptr;
    armature.setBonePicture(bone, std::move(display));
    if (oldPicture) oldPicture->dispose();
}

} // namespace hollyfen
