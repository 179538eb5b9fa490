#include "toolkit/effects/SkelSprite.h"

namespace hollyfen {

void SkelSprite::setArmature(rt::ArmaturePtr armature) {
    armature_ = std::move(armature);
    if (armature_) add(armature_);
}

void SkelSprite::playState(std::string_view state, std::function<void()> complete, int times) {
    if (!armature_) {
        // Without an armature, there is no animation. Call `complete` anyway, because the game waits for it.
        const bool isEndless = times == 0;
        if (complete && !isEndless) rt::clock().afterSeconds(0, this, std::move(complete));
        return;
    }
    // Without a new callback, the previous callback is kept and is called when the new state ends.
    if (complete) {
        completeHandler_ = std::move(complete);
        armature_->on(rt::Armature::COMPLETE, this, &SkelSprite::onComplete);
    }
    armature_->play(state, times);
}

void SkelSprite::onComplete() {
    armature_->off(rt::Armature::COMPLETE, this, &SkelSprite::onComplete);
    const auto handler = completeHandler_; // call a copy, because the callback may replace `completeHandler_`
    if (handler) handler();
}

void SkelSprite::replaceBonePicture(rt::Armature& armature, std::string_view bone, rt::DisplayPtr display) {
    rt::DisplayObject* const current = armature.bonePicture(bone);
    if (current && current == display.get()) return;
    const rt::DisplayPtr oldPicture = current ? current->sharedPointer() : nullptr; // keeps the old picture until it is disposed
    armature.setBonePicture(bone, std::move(display));
    if (oldPicture) oldPicture->dispose();
}

} // namespace hollyfen
