#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated cat of the cat booster. The cat's skeleton also contains a gust of wind, which BoosterCat shows behind the pieces.
class SkelCat : public SkelObject {
public:
    static constexpr const char* CAT_JUMPIN = "CAT_JUMPIN";

    SkelCat() : SkelObject(animationData) {}
    static void parseData() { preparseData(animationData.skeleton); }

private:
    static constexpr AnimationData animationData{"SkelCat_SkeletonJSONData", "TB_FX_BUSTER_CAT",
                                                 Root3dAsset::ATLAS_BOOSTER_CAT_NEW, 0.5};
};

} // namespace hollyfen
