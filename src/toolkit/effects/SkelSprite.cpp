#include "toolkit/effects/SkelSprite.h"

namespace hollyfen {

void SkelSprite::setArmature(rt::ArmaturePtr armature) {
    armature_ = std::move(armature);
    if (armature_) add(armature_);
}

void SkelSprite::playState(std::string_view state, std::function<void()> complete, int times) {
    // Without an armature, there is no animation. Call `complete` anyway, because the game waits for it.
    if (!armature_) {
        if (complete && times != 0) rt::clock().afterSeconds(0, this, std::move(complete));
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
    if (const auto call = completeHandler_) call(); // call a copy, because the callback may replace `completeHandler_`
}

void SkelSprite::replaceBonePicture(rt::Armature& armature, std::string_view bone, rt::DisplayPtr display) {
    rt::DisplayObject* const old = armature.bonePicture(bone);
    if (old && old == display.get()) return;
    const rt::DisplayPtr gone = old ? old->sharedPointer() : nullptr;
    armature.setBonePicture(bone, std::move(display));
    if (gone) gone->dispose();
}

} // namespace hollyfen
