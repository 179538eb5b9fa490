#include "skeleton/Armature.h"

namespace rt {

struct ArmatureFactory::Data {};
struct Armature::Rig {};
struct Armature::Pose {};

ArmatureFactory::ArmatureFactory() = default;
ArmatureFactory::~ArmatureFactory() = default;
bool ArmatureFactory::addSkeleton(std::string, std::string_view) { return false; } // Not built yet.
void ArmatureFactory::addAtlas(std::string, AtlasPtr) {} // Not built yet.
void ArmatureFactory::removeSkeleton(std::string_view) {} // Not built yet.
void ArmatureFactory::removeAtlas(std::string_view) {} // Not built yet.
bool ArmatureFactory::hasSkeleton(std::string_view) const { return false; } // Not built yet.
ArmaturePtr ArmatureFactory::build(std::string_view, std::string_view, std::string_view) const { return {}; } // Not built yet.

Armature::Armature(std::shared_ptr<const Rig> rig, AtlasPtr) : rig_(std::move(rig)) {}
bool Armature::play(std::string_view state, int, double) { return state_ = state, false; } // Not built yet.
void Armature::stop() { playing_ = false; }
std::vector<std::string> Armature::states() const { return {}; } // Not built yet.
std::vector<std::string> Armature::bones() const { return {}; } // Not built yet.
DisplayObject* Armature::bonePicture(std::string_view) const { return nullptr; } // Not built yet.
void Armature::setBonePicture(std::string_view, DisplayPtr) {} // Not built yet.
void Armature::moveBoneTo(std::string_view, Sprite&, int) {} // Not built yet.
void Armature::advance(Ticks) {} // Not built yet.
void Armature::dispose() { Sprite::dispose(); }

Clock& armatureClock() {
    static Clock* const shared = new Clock; // Not built yet.
    return *shared;
}

} // namespace rt
