/*
 * Plays the states of one armature and tells the caller when a state has ended. The armature may
 * be null, and playState then still answers through the clock.
 */
#include "ui/effects/SkelSprite.h"

namespace hollyfen {

void SkelSprite::setArmature(rt::ArmaturePtr armature) {
    _armature = std::move(armature);
    if (_armature) add(_armature);
}

void SkelSprite::playState(std::string_view state, std::function<void()> complete, int times) {
    if (!_armature) { // logged when it was to be built; the caller's turn must go on
        if (complete && times != 0) rt::clock().after(0, this, std::move(complete));
        return;
    }
    if (complete) {
        _completeHandler = std::move(complete);
        _armature->on(rt::Armature::COMPLETE, this, &SkelSprite::onComplete);
    }
    _armature->play(state, times);
}

void SkelSprite::onComplete() {
    // Off before the call: a handler that starts the next state registers anew, and a later off
    // would remove that registration.
    _armature->off(rt::Armature::COMPLETE, this, &SkelSprite::onComplete);
    if (const auto call = _completeHandler) call(); // a copy: it may set another
}

void SkelSprite::replacePicture(rt::Armature& armature, std::string_view bone, rt::DisplayPtr display) {
    rt::DisplayObject* const old = armature.bonePicture(bone);
    // The same picture must not reach the dispose below, which would end it while the bone still
    // shows it.
    if (old && old == display.get()) return;
    const rt::DisplayPtr gone = old ? old->shared() : nullptr;
    armature.setBonePicture(bone, std::move(display));
    if (gone) gone->dispose();
}

} // namespace hollyfen
