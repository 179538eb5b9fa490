#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated raindrop that falls on a piece when the "plus one" booster is used.
class SkelBubenItem : public SkelObject {
public:
    SkelBubenItem() : SkelObject(animationData) {}
    static void parseData() { preparseData(animationData.skeleton); }

private:
    static constexpr AnimationData animationData{"SkelBubenItem_SkeletonJSONData", "TB_FX_BUSTER_BUBEN_ANIMATION_ITEM",
                                                 Root3dAsset::ATLAS_BOOSTER_PLUS_ONE_NEW, 0.5};
};

} // namespace hollyfen
