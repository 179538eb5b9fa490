#pragma once

#include "assets/Root3dAsset.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

// The animated figure of the player's marker on the map.
class SkelMapUser : public SkelObject {
public:
    static constexpr const char* AVATAR_BONE = "Слой 1"; // name of the bone that shows the player's picture

    SkelMapUser() : SkelObject(animationData) {}

private:
    static constexpr AnimationData animationData{"SkelMapUser_SkeletonJSONData", "TB_FX_ROADPOINT_ANIMATION_1",
                                                 Root3dAsset::ATLAS_MAP};
};

} // namespace hollyfen
