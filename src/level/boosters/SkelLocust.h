#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated grasshopper of the locust booster, which leaps along a row.
class SkelLocust : public SkelObject {
public:
    SkelLocust() : SkelObject(animatedFigure) {}
    static void parseData() { preparseData(animatedFigure.skeleton); }

private:
    static constexpr Figure animatedFigure{"SkelLocust_SkeletonJSONData", "TB_FX_BUSTER_LOCUST",
                                           Root3dAsset::ATLAS_BOOSTER_LOCUST_NEW};
};

} // namespace hollyfen
