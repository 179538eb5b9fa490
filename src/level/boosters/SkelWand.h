#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated magic wand, which strikes a cell.
class SkelWand : public SkelObject {
public:
    SkelWand() : SkelObject(animatedFigure) {}
    static void parseData() { preparseData(animatedFigure.skeleton); }

private:
    static constexpr Figure animatedFigure{"SkelWand_SkeletonJSONData", "TB_FX_MAGIC_WAND", Root3dAsset::ATLAS_BOOSTER_PICK_NEW};
};

} // namespace hollyfen
