#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// An animation of the lights that the magic wand leaves behind.
class SkelWandEffect : public SkelObject {
public:
    SkelWandEffect() : SkelObject(animationData) {}
    static void parseData() { preparseData(animationData.skeleton); }

private:
    static constexpr AnimationData animationData{"SkelWandEffect_SkeletonJSONData", "TB_FX_MAGIC_WIND_ITEM_LIGHTS",
                                                 Root3dAsset::ATLAS_BOOSTER_PICK_NEW};
};

} // namespace hollyfen
