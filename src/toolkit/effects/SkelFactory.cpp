#include "toolkit/effects/SkelFactory.h"

#include "assets/Res.h"
#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "runtime/store/Files.h"
#include "toolkit/effects/SkelManager.h"

namespace hollyfen {

SkelFactory::SkelFactory(std::string atlas, std::string skeleton)
    : atlasName(std::move(atlas)), skeletonName(std::move(skeleton)) {
    setupAtlas(atlasName);
    setupSkeleton(skeletonName);
}

void SkelFactory::setupAtlas(const std::string& name) {
    if (const rt::AtlasPtr atlas = Root3dAsset::getAtlas(name))
        SkelManager::getInstance()->factory().addAtlas(name, atlas);
    else
        Log::e("SkelFactory::setupAtlas failed : " + name);
}

void SkelFactory::setupSkeleton(const std::string& name) {
    const auto text = rt::programFiles().read(Res::get(name).fileName);
    if (!text || !SkelManager::getInstance()->factory().addSkeleton(name, *text))
        Log::e("SkelFactory::setupSkeleton failed : " + name);
}

rt::ArmaturePtr SkelFactory::buildArmature(std::string_view armature) const {
    return SkelManager::getInstance()->factory().build(armature, skeletonName, atlasName);
}

void SkelFactory::destroy() {
    SkelManager::getInstance()->factory().removeAtlas(atlasName);
    SkelManager::getInstance()->factory().removeSkeleton(skeletonName);
}

} // namespace hollyfen
