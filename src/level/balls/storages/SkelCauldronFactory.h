#pragma once

#include "level/LevelState.h"
#include "toolkit/effects/SkelFactory.h"

namespace hollyfen {

class SkelCauldron;
class SkelCauldronJug;
class SkelCauldronJugGlow;

// Creates the animated clips of a cauldron, of its jug and of the jug's glow.
class SkelCauldronFactory : public SkelFactory, public LevelPart {
public:
    static constexpr const char* SKELETON = "CauldronSkeletonJSON";
    static constexpr const char* ARMATURE_CAULDRON = "TB_FX_CAULDRON";
    static constexpr const char* ARMATURE_JUG = "TB_FX_CAULDRON_ANIM_3";
    static constexpr const char* ARMATURE_JUG_GLOW = "TB_FX_CAULDRON_ANIM_2";

    SkelCauldronFactory();
    static SkelCauldronFactory& getInstance() { return levelPart<SkelCauldronFactory>(); }

    // The returned object shows the animations of `armature`. If `armature` is null, the function creates a new armature.
    std::shared_ptr<SkelCauldron> createCauldron(rt::ArmaturePtr armature = {}) const;
    std::shared_ptr<SkelCauldronJug> createJug(rt::ArmaturePtr armature = {}) const;
    std::shared_ptr<SkelCauldronJugGlow> createJugGlow(rt::ArmaturePtr armature = {}) const;

protected:
    void onShutDown() override { destroy(); }
};

} // namespace hollyfen
