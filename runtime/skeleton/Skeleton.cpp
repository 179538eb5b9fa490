#include "runtime/skeleton/Skeleton.h"

#include "runtime/data/Json.h"
#include "runtime/data/Log.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace rt {

BoneTransform BoneTransform::interpolatedTo(const BoneTransform& end, double share) const {
    const auto mix = [share](double from, double to) { return from + (to - from) * share; };
    return {mix(x, end.x),           mix(y, end.y),           mix(rotation, end.rotation),
            mix(scaleX, end.scaleX), mix(scaleY, end.scaleY), mix(opacity, end.opacity)};
}

Matrix BoneTransform::matrix() const {
    const double angle = rotation * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    return {scaleX * cosine, scaleX * sine, -scaleY * sine, scaleY * cosine, x, y};
}

int Armature::Rig::boneIndex(std::string_view bone) const {
    const auto known = std::ranges::find(bones, bone, &Bone::name);
    return known == bones.end() ? -1 : int(known - bones.begin());
}

namespace {

using Rig = Armature::Rig;

// Returns the easing with this name. An easing describes how a movement becomes faster and slower. For example, "in" starts
// slowly. Returns no value for "step": the bone then does not move gradually, but jumps.
std::optional<Ease> parseEase(const std::string& name) {
    // The short names of common easings.
    struct ShortName {
        std::string_view name;
        Ease ease;
    };
    static constexpr ShortName shortNames[] = {
        {"", Ease::Linear},         {"linear", Ease::Linear}, {"in", Ease::InQuad},        {"out", Ease::OutQuad},
        {"inout", Ease::InOutQuad}, {"back", Ease::OutBack},  {"bounce", Ease::OutBounce},
    };

    if (name == "step") return {};
    for (const ShortName& shortName : shortNames)
        if (shortName.name == name) return shortName.ease;

    // All other easings have names such as "inQuad".
    return easeNamed(name);
}

// Reads the position, rotation, size and opacity of a bone from the JSON of a figure's file. If a value is missing in the JSON,
// takes it from `defaults`.
BoneTransform parseTransform(const Value& json, const BoneTransform& defaults) {
    // The file can contain one factor "scale" for both directions, or the two factors "scaleX" and "scaleY".
    const bool hasScale = json.has("scale");
    const double scale = json["scale"].number(0);
    return {json["x"].number(defaults.x),
            json["y"].number(defaults.y),
            json["rotate"].number(defaults.rotation),
            json["scaleX"].number(hasScale ? scale : defaults.scaleX),
            json["scaleY"].number(hasScale ? scale : defaults.scaleY),
            json["opacity"].number(defaults.opacity)};
}

class RigReader {
public:
    RigReader(Rig& rig, const std::string& file) : rig_(rig), logPrefix_(file + "/" + rig.name) {}

    void readBones(const Value& list) {
        for (const Value& json : list.items()) {
            Rig::Bone bone;
            // A bone without a name is called like its picture or its nested armature.
            bone.name = json["name"].text(json["picture"].text(json["armature"].text()));
            bone.pictureName = json["picture"].text();
            bone.restTransform = parseTransform(json, {});
            if (json["pivot"].size() == 2) bone.pivot = Point{json["pivot"][0].number(), json["pivot"][1].number()};
            if (rig_.boneIndex(bone.name) >= 0) log::warn("{}: there are two bones \"{}\"", logPrefix_, bone.name);
            rig_.bones.push_back(std::move(bone));
        }
        for (std::size_t i = 0; i < rig_.bones.size(); ++i) {
            const std::string parent = list[i]["parent"].text();
            if (!parent.empty()) rig_.bones[i].parent = findBoneIndex(parent);
        }
        sortParentsFirst();
    }

    void readStates(const Value& record) {
        for (const auto& [name, json] : record.members()) {
            Rig::State& state = rig_.states[name];
            state.duration = std::max<Ticks>(0, ticks(json["seconds"].number()));
            state.repetitions = std::max(0, json["times"].integer(1));
            state.fadeInSeconds = json["fadeIn"].number();
            for (const auto& [bone, keys] : json["bones"].members()) {
                const int index = findBoneIndex(bone);
                if (index >= 0) state.tracks[index] = readKeyframes(keys, name + "/" + bone);
            }
            for (const auto& [bone, nestedState] : json["play"].members()) {
                const int index = findBoneIndex(bone);
                if (index >= 0) state.nestedStates[index] = nestedState.text();
            }
        }
    }

private:
    std::vector<Rig::Keyframe> readKeyframes(const Value& list, const std::string& track) const {
        std::vector<Rig::Keyframe> keys;
        for (const Value& json : list.items()) {
            const BoneTransform previous = keys.empty() ? BoneTransform() : keys.back().transform;
            const Rig::Keyframe key{.time = ticks(json["at"].number()),
                                    .transform = parseTransform(json, previous),
                                    .ease = parseEase(json["ease"].text()),
                                    .pictureName = json["picture"].text()};
            if (!keys.empty() && key.time < keys.back().time)
                log::warn("{}/{}: the keys are not sorted by time", logPrefix_, track);
            keys.push_back(key);
        }
        std::ranges::stable_sort(keys, {}, &Rig::Keyframe::time);
        return keys;
    }

    int findBoneIndex(const std::string& name) const { // logs a warning if there is no such bone
        const int index = rig_.boneIndex(name);
        if (index < 0) log::warn("{}: there is no bone \"{}\"", logPrefix_, name);
        return index;
    }

    // Fills Rig::parentsFirstOrder.
    void sortParentsFirst() {
        std::vector<bool> isAdded(rig_.bones.size());
        // In each round, add the bones whose parents were already added. Stop when a round adds no bone.
        for (bool hasAddedBone = true; hasAddedBone;) {
            hasAddedBone = false;
            for (std::size_t i = 0; i < rig_.bones.size(); ++i) {
                const int parent = rig_.bones[i].parent;
                const bool mustWaitForParent = parent >= 0 && !isAdded[std::size_t(parent)];
                if (isAdded[i] || mustWaitForParent) continue;
                rig_.parentsFirstOrder.push_back(int(i));
                isAdded[i] = true;
                hasAddedBone = true;
            }
        }
        for (std::size_t i = 0; i < rig_.bones.size(); ++i) {
            if (isAdded[i]) continue;
            log::warn("{}: the bone \"{}\" is its own ancestor", logPrefix_, rig_.bones[i].name);
            rig_.bones[i].parent = -1;
            rig_.parentsFirstOrder.push_back(int(i));
        }
    }

    Rig& rig_;
    std::string logPrefix_;
};

// Returns true if `rig` is `searched`, or if one of its bones shows an armature that contains `searched`.
bool containsRig(const Rig& rig, const Rig& searched) {
    if (&rig == &searched) return true;
    for (const Rig::Bone& bone : rig.bones)
        if (bone.nestedRig && containsRig(*bone.nestedRig, searched)) return true;
    return false;
}

// An armature is an animated figure that consists of bones. Instead of a picture, a bone can carry another armature from the same
// file. This function finds these armatures by their names. Called when all armatures of the file have been read. `armatures` is
// the part of the file that contains them.
void linkNestedArmatures(Skeleton& skeleton, const Value& armatures) {
    for (const auto& [name, json] : armatures.members()) {
        Rig& rig = *skeleton.armatures.at(name);
        for (std::size_t i = 0; i < rig.bones.size(); ++i) {
            const std::string nestedName = json["bones"][i]["armature"].text();
            if (nestedName.empty()) continue; // the bone carries no armature

            // Connect the bone with the armature. Log a warning if there is no such armature, or if an armature would contain
            // itself.
            const auto nestedRig = skeleton.armatures.find(nestedName);
            if (nestedRig == skeleton.armatures.end())
                log::warn("{}/{}: there is no armature \"{}\"", skeleton.name, name, nestedName);
            else if (containsRig(*nestedRig->second, rig))
                log::warn("{}/{}: the armature \"{}\" would contain itself", skeleton.name, name, nestedName);
            else
                rig.bones[i].nestedRig = nestedRig->second;
        }
    }
}

} // namespace

// Reads a skeleton file. It contains one or more armatures, which are animated figures that consist of bones. Returns null and
// logs the reason if the file is damaged.
SkeletonPtr parseSkeleton(std::string_view text) {
    // Parse the JSON text.
    std::string error;
    const auto json = json::parse(text, &error);
    if (!json || !(*json)["armatures"].isRecord()) {
        log::error("A skeleton cannot be read: {}", json ? "it contains no armatures" : error);
        return {};
    }

    // Read each armature: first its bones, and then its states, which refer to the bones. A state is an animation with a name.
    const auto skeleton = std::make_shared<Skeleton>();
    skeleton->name = (*json)["name"].text();
    for (const auto& [name, armature] : (*json)["armatures"].members()) {
        const auto rig = std::make_shared<Rig>();
        rig->name = name;
        RigReader reader(*rig, skeleton->name);
        reader.readBones(armature["bones"]);
        reader.readStates(armature["states"]);
        skeleton->armatures[name] = rig;
    }

    // A bone can carry another armature. Connect the armatures at the end, because the other armature may come later in the file.
    linkNestedArmatures(*skeleton, (*json)["armatures"]);
    return skeleton;
}

const std::string& skeletonName(const Skeleton& skeleton) { return skeleton.name; }

struct ArmatureFactory::Data {
    std::map<std::string, SkeletonPtr, std::less<>> skeletons;
    std::map<std::string, AtlasPtr, std::less<>> atlases;
};

ArmatureFactory::ArmatureFactory() : assets_(std::make_shared<Data>()) {}
ArmatureFactory::~ArmatureFactory() = default;

bool ArmatureFactory::addSkeleton(std::string name, std::string_view json) {
    SkeletonPtr skeleton = parseSkeleton(json);
    if (!skeleton) return false;
    addSkeleton(std::move(name), std::move(skeleton));
    return true;
}

void ArmatureFactory::addSkeleton(std::string name, SkeletonPtr skeleton) {
    assets_->skeletons[std::move(name)] = std::move(skeleton);
}
void ArmatureFactory::addAtlas(std::string name, AtlasPtr atlas) { assets_->atlases[std::move(name)] = std::move(atlas); }
void ArmatureFactory::removeSkeleton(std::string_view name) {
    const auto skeleton = assets_->skeletons.find(name);
    if (skeleton != assets_->skeletons.end()) assets_->skeletons.erase(skeleton);
}
void ArmatureFactory::removeAtlas(std::string_view name) {
    const auto atlas = assets_->atlases.find(name);
    if (atlas != assets_->atlases.end()) assets_->atlases.erase(atlas);
}
bool ArmatureFactory::hasSkeleton(std::string_view name) const { return assets_->skeletons.contains(name); }

// Creates an animated figure. Returns null if there is no such figure.
// - skeletonName: the skeleton, which is a file with one or more figures; empty: searches all skeletons
// - atlasName: the atlas, which contains the figure's pictures; empty: the atlas with the same name as the skeleton
ArmaturePtr ArmatureFactory::build(std::string_view armatureName, std::string_view skeletonName,
                                   std::string_view atlasName) const {
    for (const auto& [name, skeleton] : assets_->skeletons) {
        const bool isSearched = skeletonName.empty() || name == skeletonName;
        if (!skeleton || !isSearched) continue;

        // Look for the figure in this skeleton.
        const auto rig = skeleton->armatures.find(armatureName);
        if (rig == skeleton->armatures.end()) continue;

        // Find the figure's pictures, and create the figure. Without its atlas, the figure exists, but shows no pictures.
        const auto found = assets_->atlases.find(atlasName.empty() ? std::string_view(name) : atlasName);
        const AtlasPtr atlas = found == assets_->atlases.end() ? nullptr : found->second;
        if (!atlas) log::warn("The armature \"{}\" is shown without pictures, because its atlas is missing", armatureName);
        return make<Armature>(rig->second, atlas);
    }

    log::warn("There is no armature \"{}\" in the skeleton \"{}\"", armatureName, skeletonName);
    return {};
}

} // namespace rt
