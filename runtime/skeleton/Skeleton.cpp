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

// Returns the easing with this name. Returns no value for "step", which makes the bone jump. Common easings also have short
// names.
std::optional<Ease> parseEase(const std::string& name) {
    static constexpr std::pair<std::string_view, Ease> words[] = {
        {"", Ease::Linear},         {"linear", Ease::Linear}, {"in", Ease::InQuad},        {"out", Ease::OutQuad},
        {"inout", Ease::InOutQuad}, {"back", Ease::OutBack},  {"bounce", Ease::OutBounce},
    };
    if (name == "step") return {};
    const auto word = std::ranges::find(words, name, &std::pair<std::string_view, Ease>::first);
    return word != std::end(words) ? word->second : easeNamed(name);
}

// Reads a pose. Values that are missing in the JSON are taken from `before`.
BoneTransform parseTransform(const Value& json, const BoneTransform& before) {
    const double scale = json["scale"].number(0);
    return {json["x"].number(before.x),
            json["y"].number(before.y),
            json["rotate"].number(before.rotation),
            json["scaleX"].number(json.has("scale") ? scale : before.scaleX),
            json["scaleY"].number(json.has("scale") ? scale : before.scaleY),
            json["opacity"].number(before.opacity)};
}

class RigReader {
public:
    RigReader(Rig& rig, const std::string& file) : rig_(rig), logPrefix_(file + "/" + rig.name) {}

    void readBones(const Value& list) {
        for (const Value& json : list.items()) {
            Rig::Bone bone;
            bone.name = json["name"].text(json["picture"].text(json["armature"].text()));
            bone.pictureName = json["picture"].text();
            bone.restTransform = parseTransform(json, {});
            if (json["pivot"].size() == 2) bone.pivot = Point{json["pivot"][0].number(), json["pivot"][1].number()};
            if (rig_.boneIndex(bone.name) >= 0) log::warn("{}: there are two bones \"{}\"", logPrefix_, bone.name);
            rig_.bones.push_back(std::move(bone));
        }
        for (std::size_t i = 0; i < rig_.bones.size(); ++i)
            if (const std::string parent = list[i]["parent"].text(); !parent.empty())
                rig_.bones[i].parent = findBoneIndex(parent);
        sortParentsFirst();
    }

    void readStates(const Value& record) {
        for (const auto& [name, json] : record.members()) {
            Rig::State& state = rig_.states[name];
            state.duration = std::max<Ticks>(0, ticks(json["seconds"].number()));
            state.repetitions = std::max(0, json["times"].integer(1));
            state.fadeIn = json["fadeIn"].number();
            for (const auto& [bone, keys] : json["bones"].members())
                if (const int index = findBoneIndex(bone); index >= 0)
                    state.tracks[index] = readKeyframes(keys, name + "/" + bone);
            for (const auto& [bone, nested] : json["play"].members())
                if (const int index = findBoneIndex(bone); index >= 0) state.nestedStates[index] = nested.text();
        }
    }

private:
    std::vector<Rig::Keyframe> readKeyframes(const Value& list, const std::string& track) const {
        std::vector<Rig::Keyframe> keys;
        for (const Value& json : list.items()) {
            const BoneTransform before = keys.empty() ? BoneTransform() : keys.back().transform;
            keys.push_back({ticks(json["at"].number()), parseTransform(json, before), parseEase(json["ease"].text()),
                            json["picture"].text()});
            if (keys.size() > 1 && keys.back().time < keys[keys.size() - 2].time)
                log::warn("{}/{}: the keys are not sorted by time", logPrefix_, track);
        }
        std::ranges::stable_sort(keys, {}, &Rig::Keyframe::time);
        return keys;
    }

    int findBoneIndex(const std::string& name) const {
        const int index = rig_.boneIndex(name);
        if (index < 0) log::warn("{}: there is no bone \"{}\"", logPrefix_, name);
        return index;
    }

    void sortParentsFirst() {
        std::vector<bool> done(rig_.bones.size());
        for (bool moved = true; moved;) {
            moved = false;
            for (std::size_t i = 0; i < rig_.bones.size(); ++i) {
                const int parent = rig_.bones[i].parent;
                if (done[i] || (parent >= 0 && !done[std::size_t(parent)])) continue;
                rig_.parentsFirst.push_back(int(i));
                done[i] = moved = true;
            }
        }
        for (std::size_t i = 0; i < rig_.bones.size(); ++i) {
            if (done[i]) continue;
            log::warn("{}: the bone \"{}\" is its own ancestor", logPrefix_, rig_.bones[i].name);
            rig_.bones[i].parent = -1;
            rig_.parentsFirst.push_back(int(i));
        }
    }

    Rig& rig_;
    std::string logPrefix_;
};

bool containsRig(const Rig& rig, const Rig& wanted) {
    return &rig == &wanted || std::ranges::any_of(rig.bones, [&](const Rig::Bone& bone) {
        return bone.nestedRig && containsRig(*bone.nestedRig, wanted);
    });
}

void linkNestedArmatures(Skeleton& skeleton, const Value& armatures) {
    for (const auto& [name, json] : armatures.members()) {
        Rig& rig = *skeleton.armatures.at(name);
        for (std::size_t i = 0; i < rig.bones.size(); ++i) {
            const std::string nested = json["bones"][i]["armature"].text();
            if (nested.empty()) continue;
            const auto known = skeleton.armatures.find(nested);
            if (known == skeleton.armatures.end())
                log::warn("{}/{}: there is no armature \"{}\"", skeleton.name, name, nested);
            else if (containsRig(*known->second, rig))
                log::warn("{}/{}: the armature \"{}\" would contain itself", skeleton.name, name, nested);
            else
                rig.bones[i].nestedRig = known->second;
        }
    }
}

} // namespace

SkeletonPtr parseSkeleton(std::string_view text) {
    std::string error;
    const auto json = json::parse(text, &error);
    if (!json || !(*json)["armatures"].isRecord()) {
        log::error("A skeleton cannot be read: {}", json ? "it contains no armatures" : error);
        return {};
    }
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
    linkNestedArmatures(*skeleton, (*json)["armatures"]);
    return skeleton;
}

const std::string& skeletonName(const Skeleton& skeleton) { return skeleton.name; }

struct ArmatureFactory::Data {
    std::map<std::string, SkeletonPtr, std::less<>> skeletons;
    std::map<std::string, AtlasPtr, std::less<>> atlases;
};

ArmatureFactory::ArmatureFactory() : data_(std::make_shared<Data>()) {}
ArmatureFactory::~ArmatureFactory() = default;

bool ArmatureFactory::addSkeleton(std::string name, std::string_view json) {
    SkeletonPtr skeleton = parseSkeleton(json);
    if (!skeleton) return false;
    addSkeleton(std::move(name), std::move(skeleton));
    return true;
}

void ArmatureFactory::addSkeleton(std::string name, SkeletonPtr skeleton) {
    data_->skeletons[std::move(name)] = std::move(skeleton);
}
void ArmatureFactory::addAtlas(std::string name, AtlasPtr atlas) { data_->atlases[std::move(name)] = std::move(atlas); }
void ArmatureFactory::removeSkeleton(std::string_view name) {
    if (const auto known = data_->skeletons.find(name); known != data_->skeletons.end()) data_->skeletons.erase(known);
}
void ArmatureFactory::removeAtlas(std::string_view name) {
    if (const auto known = data_->atlases.find(name); known != data_->atlases.end()) data_->atlases.erase(known);
}
bool ArmatureFactory::hasSkeleton(std::string_view name) const { return data_->skeletons.contains(name); }

ArmaturePtr ArmatureFactory::build(std::string_view armature, std::string_view skeleton, std::string_view atlas) const {
    for (const auto& [name, known] : data_->skeletons) {
        if (!known || (!skeleton.empty() && name != skeleton)) continue;
        const auto rig = known->armatures.find(armature);
        if (rig == known->armatures.end()) continue;
        const auto pictures = data_->atlases.find(atlas.empty() ? std::string_view(name) : atlas);
        if (pictures == data_->atlases.end() || !pictures->second)
            log::warn("The armature \"{}\" is shown without pictures, because its atlas is missing", armature);
        return make<Armature>(rig->second, pictures == data_->atlases.end() ? nullptr : pictures->second);
    }
    log::warn("There is no armature \"{}\" in the skeleton \"{}\"", armature, skeleton);
    return {};
}

} // namespace rt
