#pragma once

#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// Light rays that rotate behind a prize.
class SkelRays : public SkelObject {
public:
    SkelRays() : SkelObject(animationData) {}
    // Centres the rays on `target` and makes them 2.5 times as large as `target`. Both objects must have the same parent.
    void fitAround(const rt::DisplayObject& target);

protected:
    rt::AtlasPtr textureAtlas() const override;
    void onCreated() override;

private:
    static constexpr AnimationData animationData{"SkelRays_SkeletonJSONData", "TB_FX_ANIM_BUSTER", nullptr};
};

} // namespace hollyfen
