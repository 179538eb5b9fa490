#pragma once

#include "level/LevelState.h"
#include "toolkit/effects/SkelFactory.h"

namespace hollyfen {

class SkelCauldron;
class SkelCauldronJug;
class SkelCauldronJugGlow;

// Builds the cauldron's three armatures. The factory is created for a level's first cauldron and destroyed at the end of the
// level.
class SkelCauldronFactory : public SkelFactory, public LevelPart {
public:
    static constexpr const char* SKELETON = "CauldronSkeletonJSON";
    static constexpr const char* ARMATURE_CAULDRON = "TB_FX_CAULDRON";
    static constexpr const char* ARMATURE_JUG = "TB_FX_CAULDRON_ANIM_3";
    static constexpr const char* ARMATURE_JUG_GLOW = "TB_FX_CAULDRON_ANIM_2";

    SkelCauldronFactory();
    static SkelCauldronFactory& getInstance() { return ofLevel<SkelCauldronFactory>(); }

    // Each function builds a new armature if none is passed.
    std::shared_ptr<SkelCauldron> createCauldron(rt::ArmaturePtr armature = {}) const;
    std::shared_ptr<SkelCauldronJug> createJug(rt::ArmaturePtr armature = {}) const;
    std::shared_ptr<SkelCauldronJugGlow> createJugGlow(rt::ArmaturePtr armature = {}) const;

protected:
    void onLeave() override { destroy(); }
};

} // namespace hollyfen
