#pragma once

#include "toolkit/effects/AnimatedSprite.h"

namespace hollyfen {

// Shows an armature (an animated figure) that was built by a SkelFactory. The armature only moves while this object is on the
// stage.
class SkelArmatureClip : public AnimatedSprite {
public:
    explicit SkelArmatureClip(rt::ArmaturePtr armature) : initialArmature_(std::move(armature)) {}

    const std::string& state() const { return state_; }
    void setState(const std::string& state); // plays the animation `state`, unless it is already the current state
    void stop();
    rt::DisplayObject* display() const { return armature().get(); }
    // Replaces the bone's picture and disposes the old picture.
    void reskinBone(std::string_view boneName, rt::DisplayObjectPtr skin);
    static void reskinBoneInArmature(rt::Armature& armature, std::string_view boneName, rt::DisplayObjectPtr skin);
    void destruct();

protected:
    void onCreated() override;

private:
    rt::ArmaturePtr initialArmature_; // the constructor's argument, until onCreated() passes it to the base class
    std::string state_;
};

} // namespace hollyfen
