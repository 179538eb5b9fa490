#include "toolkit/effects/SkelObject.h"

#include "assets/Res.h"
#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "runtime/store/Files.h"

#include <map>

namespace hollyfen {
namespace {

// Each figure registers its own atlas and skeleton under these two names, just before its armature is built.
constexpr const char* atlasName = "atlas";
constexpr const char* skeletonName = "skeleton";
std::unique_ptr<rt::ArmatureFactory> factory;

const rt::SkeletonPtr& skeletonData(const std::string& resource) {
    static std::map<std::string, rt::SkeletonPtr> pool;
    const auto [entry, isNew] = pool.try_emplace(resource);
    if (isNew) {
        try {
            entry->second = rt::parseSkeleton(rt::programFiles().read(Res::get(resource).name).value_or(""));
        } catch (const std::exception& missing) {
            Log::e("[SkelObject] skeletonData ::", missing);
        }
    }
    return entry->second;
}

} // namespace

void SkelObject::init() { factory = std::make_unique<rt::ArmatureFactory>(); }

void SkelObject::preparseData(const char* skeleton) { skeletonData(skeleton); }

rt::AtlasPtr SkelObject::textureAtlas() const { return Root3dAsset::getAtlas(figure_.atlas); }

void SkelObject::onCreated() {
    SkelSprite::onCreated();
    setTouchable(false);
    if (!factory) init();
    factory->addAtlas(atlasName, textureAtlas());
    factory->addSkeleton(skeletonName, skeletonData(figure_.skeleton));
    setArmature(factory->build(figure_.armature, skeletonName, atlasName));
    factory->removeAtlas(atlasName); // otherwise the factory would keep the texture in memory
    setScale(figure_.scale);
    if (!armature()) return;
    rt::armatureClock().add(*armature());
    on(REMOVED_FROM_STAGE, this, [this] { rt::armatureClock().remove(*armature()); });
}

rt::DisplayObject* SkelObject::getBone(std::string_view name) const {
    return armature() ? armature()->bonePicture(name) : nullptr;
}

void SkelObject::setBonePicture(std::string_view boneName, rt::DisplayPtr display) {
    if (armature()) replaceBonePicture(*armature(), boneName, std::move(display));
}

} // namespace hollyfen
