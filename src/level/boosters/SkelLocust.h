#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated grasshopper of the locust booster, which leaps along a row.
class SkelLocust : public SkelObject {
public:
    SkelLocust() : SkelObject(animationData) {}
    static void parseData() { preparseData(animationData.skeleton); }

private:
    static constexpr AnimationData animationData{"SkelLocust_SkeletonJSONData", "TB_FX_BUSTER_LOCUST",
                                                 Root3dAsset::ATLAS_BOOSTER_LOCUST_NEW};
};

} // namespace hollyfen
