#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated tambourine of the "plus one" booster.
class SkelBuben : public SkelObject {
public:
    SkelBuben() : SkelObject(animationData) {}
    static void parseData() { preparseData(animationData.skeleton); }

private:
    static constexpr AnimationData animationData{"SkelBuben_SkeletonJSONData", "TB_FX_BUSTER_BUBEN_ANIMATION_THUNDER",
                                                 Root3dAsset::ATLAS_BOOSTER_PLUS_ONE_NEW, 0.5};
};

} // namespace hollyfen
