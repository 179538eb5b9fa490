#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated magic wand, which strikes a cell.
class SkelWand : public SkelObject {
public:
    SkelWand() : SkelObject(animationData) {}
    static void parseData() { preparseData(animationData.skeleton); }

private:
    static constexpr AnimationData animationData{"SkelWand_SkeletonJSONData", "TB_FX_MAGIC_WAND",
                                                 Root3dAsset::ATLAS_BOOSTER_PICK_NEW};
};

} // namespace hollyfen
