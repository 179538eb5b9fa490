#pragma once

#include "toolkit/effects/SkelSprite.h"

namespace hollyfen {

// Shows an armature of a SkelFactory. It moves whenever it is on the stage.
class SkelArmatureClip : public SkelSprite {
public:
    explicit SkelArmatureClip(rt::ArmaturePtr armature) : given_(std::move(armature)) {}

    const std::string& state() const { return state_; }
    void setState(const std::string& state); // plays it, unless it is the present one
    void stop();
    rt::DisplayObject* display() const { return armature().get(); }
    void reskinBone(std::string_view boneName, rt::DisplayPtr skin); // frees what hung on the bone
    static void reskinBoneInArmature(rt::Armature& armature, std::string_view boneName, rt::DisplayPtr skin);
    void destruct();

protected:
    void created() override;

private:
    rt::ArmaturePtr given_; // until it is shown
    std::string state_;
};

} // namespace hollyfen
