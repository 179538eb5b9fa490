#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The cat that jumps onto the field. The wind of its landing has its own bones, so that it can be shown below the pieces.
class SkelCat : public SkelObject {
public:
    static constexpr const char* CAT_JUMPIN = "CAT_JUMPIN";

    SkelCat() : SkelObject(figure) {}
    static void parseData() { preparseData(figure.skeleton); }

private:
    static constexpr Figure figure{"SkelCat_SkeletonJSONData", "TB_FX_BUSTER_CAT", Root3dAsset::ATLAS_BOOSTER_CAT_NEW, 0.5};
};

} // namespace hollyfen
