#include "toolkit/effects/SkelArmatureClip.h"

#include "base/log/Log.h"

namespace hollyfen {

// Called when this object is created. It shows an armature, which is an animated figure.
void SkelArmatureClip::onCreated() {
    AnimatedSprite::onCreated();
    setArmature(std::exchange(initialArmature_, nullptr)); // adds the figure that was passed to the constructor

    // The figure moves only while it is on the armature clock. So add it to this clock while this object is on the stage.
    on(ADDED_TO_STAGE, this, [this] {
        if (armature()) rt::armatureClock().add(*armature());
    });
    on(REMOVED_FROM_STAGE, this, [this] {
        if (armature()) rt::armatureClock().remove(*armature());
    });
}

void SkelArmatureClip::setState(const std::string& state) {
    if (state == state_) return;
    state_ = state;
    playState(state);
}

void SkelArmatureClip::stop() {
    if (armature()) armature()->stop();
}

void SkelArmatureClip::reskinBone(std::string_view boneName, rt::DisplayObjectPtr skin) {
    if (armature()) reskinBoneInArmature(*armature(), boneName, std::move(skin));
}

void SkelArmatureClip::reskinBoneInArmature(rt::Armature& armature, std::string_view boneName, rt::DisplayObjectPtr skin) {
    try {
        replaceBonePicture(armature, boneName, std::move(skin));
    } catch (const std::exception& failure) {
        Log::e("SkelArmatureClip :: Reskin bone failed :", armature.name(), boneName, failure);
    }
}

void SkelArmatureClip::destruct() {
    clearCompletionHandler();
    const rt::ArmaturePtr oldArmature = armature();
    if (!oldArmature) return;
    setArmature(nullptr);
    oldArmature->dispose();
}

} // namespace hollyfen
