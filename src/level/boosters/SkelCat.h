#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated cat of the cat booster, which jumps onto the field and causes a gust of wind. The gust consists of separate bones,
// so that BoosterCat can show it behind the pieces.
class SkelCat : public SkelObject {
public:
    static constexpr const char* CAT_JUMPIN = "CAT_JUMPIN";

    SkelCat() : SkelObject(figure) {}
    static void parseData() { preparseData(figure.skeleton); }

private:
    static constexpr Figure figure{"SkelCat_SkeletonJSONData", "TB_FX_BUSTER_CAT", Root3dAsset::ATLAS_BOOSTER_CAT_NEW, 0.5};
};

} // namespace hollyfen
