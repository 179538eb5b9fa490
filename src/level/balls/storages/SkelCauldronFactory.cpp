#include "level/balls/storages/SkelCauldronFactory.h"

#include "assets/Root3dAsset.h"
#include "level/balls/storages/SkelCauldron.h"

namespace hollyfen {

SkelCauldronFactory::SkelCauldronFactory() : SkelFactory(Root3dAsset::ATLAS_CAULDRON, SKELETON) {}

std::shared_ptr<SkelCauldron> SkelCauldronFactory::createCauldron(rt::ArmaturePtr armature) const {
    return rt::make<SkelCauldron>(armature ? armature : buildArmature(ARMATURE_CAULDRON));
}

std::shared_ptr<SkelCauldronJug> SkelCauldronFactory::createJug(rt::ArmaturePtr armature) const {
    return rt::make<SkelCauldronJug>(armature ? armature : buildArmature(ARMATURE_JUG));
}

std::shared_ptr<SkelCauldronJugGlow> SkelCauldronFactory::createJugGlow(rt::ArmaturePtr armature) const {
    return rt::make<SkelCauldronJugGlow>(armature ? armature : buildArmature(ARMATURE_JUG_GLOW));
}

} // namespace hollyfen
