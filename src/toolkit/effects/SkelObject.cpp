#include "toolkit/effects/SkelObject.h"

#include "assets/Res.h"
#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "runtime/store/Files.h"

#include <map>

namespace hollyfen {
namespace {

// All figures share one factory. Just before a figure is built, it registers its own atlas and skeleton under these two names.
constexpr const char* atlasName = "atlas";
constexpr const char* skeletonName = "skeleton";
std::unique_ptr<rt::ArmatureFactory> armatureFactory;

// An animated figure consists of parts that a skeleton moves. Returns the skeleton from the file `resource`, or null if this file
// is missing or damaged.
const rt::SkeletonPtr& skeletonData(const std::string& resource) {
    // Read each file only once.
    static std::map<std::string, rt::SkeletonPtr> cache;
    if (const auto known = cache.find(resource); known != cache.end()) return known->second;

    rt::SkeletonPtr& skeleton = cache[resource]; // a new entry, which stays null if the file cannot be read
    try {
        skeleton = rt::parseSkeleton(rt::programFiles().read(Res::get(resource).fileName).value_or(""));
    } catch (const std::exception& error) {
        Log::e("[SkelObject] skeletonData ::", error);
    }
    return skeleton;
}

} // namespace

void SkelObject::init() { armatureFactory = std::make_unique<rt::ArmatureFactory>(); }

void SkelObject::preparseData(const char* skeleton) {
    skeletonData(skeleton); // stores the skeleton in its cache
}

rt::AtlasPtr SkelObject::textureAtlas() const { return Root3dAsset::getAtlas(animationData_.atlas); }

// Called when an animated figure is created. Builds the figure from its skeleton file and its pictures, and starts to animate it.
void SkelObject::onCreated() {
    AnimatedSprite::onCreated();
    setTouchable(false); // touches go to the objects behind the figure

    // Give the pictures (the atlas) and the skeleton to the factory, which then builds the armature, the figure itself.
    if (!armatureFactory) init(); // creates the factory that all figures share
    armatureFactory->addAtlas(atlasName, textureAtlas());
    armatureFactory->addSkeleton(skeletonName, skeletonData(animationData_.skeleton));
    setArmature(armatureFactory->build(animationData_.armature, skeletonName, atlasName));
    armatureFactory->removeAtlas(atlasName); // otherwise the factory would keep the texture in memory

    setScale(animationData_.scale);
    if (!armature()) return; // the skeleton file is missing or damaged

    // The figure moves only while it is on the armature clock. When it leaves the stage, its animation ends for good.
    rt::armatureClock().add(*armature());
    on(REMOVED_FROM_STAGE, this, [this] { rt::armatureClock().remove(*armature()); });
}

rt::DisplayObject* SkelObject::getBone(std::string_view name) const {
    return armature() ? armature()->bonePicture(name) : nullptr;
}

void SkelObject::setBonePicture(std::string_view boneName, rt::DisplayObjectPtr display) {
    if (armature()) replaceBonePicture(*armature(), boneName, std::move(display));
}

} // namespace hollyfen
