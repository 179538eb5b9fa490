#include "runtime/skeleton/Armature.h"

#include "runtime/data/Log.h"
#include "runtime/display/Picture.h"
#include "runtime/skeleton/Skeleton.h"

#include <algorithm>

namespace rt {

struct Armature::Pose {
    struct AnimatedBone {
        void alignPicture(Picture& region, const Rig::Bone& bone, const std::string& name) {
            const Rect area = region.localBounds();
            const Point pivot = bone.pivot.value_or(Point{area.width / 2, area.height / 2});
            region.setPivot(pivot.x, pivot.y);
            pictureMatrix = {1, 0, 0, 1, -pivot.x, -pivot.y};
            shownRegionName = name;
        }

        DisplayPtr picture;
        Matrix pictureMatrix; // position, scale and rotation of the picture relative to the bone
        double alpha = 1;
        BoneTransform currentTransform, startTransform; // the current pose, and the pose when the current state began
        std::string shownRegionName; // name of the atlas region; empty if setBonePicture() has replaced the picture
        bool pictureReplaced = false;
    };
    std::vector<AnimatedBone> animatedBones; // one joint for each bone, in the order of Rig::bones
    const Rig::State* state = nullptr;
    Ticks elapsed = 0;                       // time since the start of the current repetition
    Ticks fadeDuration = 0, fadeElapsed = 0; // the fade from the previous pose
    int repetitionsLeft = 0;                 // includes the current repetition; 0: endless
    // Number of play() calls. If this number changes while a listener is called, the listener has started another state.
    int playCallCount = 0;
    // True if play() was called with a state that does not exist. The next call of advance() then sends the event COMPLETE, but
    // plays no animation.
    bool isStateMissing = false;
};

Armature::Armature(std::shared_ptr<const Rig> rig, AtlasPtr atlas)
    : rig_(std::move(rig)), atlas_(std::move(atlas)), pose_(std::make_unique<Pose>()) {
    pose_->animatedBones.resize(rig_->bones.size());
}

Armature::~Armature() = default;

void Armature::onCreated() {
    Sprite::onCreated();
    setName(rig_->name);
    for (std::size_t i = 0; i < rig_->bones.size(); ++i) {
        const Rig::Bone& bone = rig_->bones[i];
        Pose::AnimatedBone& joint = pose_->animatedBones[i];
        if (bone.nestedRig) {
            joint.picture = make<Armature>(bone.nestedRig, atlas_);
        } else if (!bone.pictureName.empty()) {
            const auto picture = make<Picture>(atlas_ ? atlas_->find(bone.pictureName) : TexturePtr());
            joint.alignPicture(*picture, bone, bone.pictureName);
            joint.picture = picture;
        }
        if (!joint.picture) continue;
        joint.picture->setName(bone.name);
        add(joint.picture);
    }
    updatePose();
}

bool Armature::play(std::string_view state, int times, double fadeIn) {
    const auto known = rig_->states.find(state);
    const bool found = known != rig_->states.end();
    if (!found) log::warn("The armature \"{}\" has no state \"{}\"", rig_->name, state);
    Pose& pose = *pose_;
    ++pose.playCallCount;
    state_ = state;
    playing_ = true;
    pose.isStateMissing = !found;
    pose.elapsed = pose.fadeElapsed = pose.fadeDuration = 0;
    if (!found) return false;
    pose.state = &known->second;
    pose.repetitionsLeft = times < 0 ? known->second.repetitions : times;
    pose.fadeDuration = ticks(fadeIn < 0 ? known->second.fadeIn : fadeIn);
    for (std::size_t i = 0; i < pose.animatedBones.size(); ++i) {
        pose.animatedBones[i].startTransform = pose.animatedBones[i].currentTransform;
        auto* nested = rig_->bones[i].nestedRig ? dynamic_cast<Armature*>(pose.animatedBones[i].picture.get()) : nullptr;
        if (!nested || pose.animatedBones[i].pictureReplaced) continue;
        const auto own = known->second.nestedStates.find(int(i));
        if (own != known->second.nestedStates.end())
            nested->play(own->second);
        else if (nested->rig_->states.contains(state_))
            nested->play(state_);
    }
    this->updatePose();
    return true;
}

void Armature::stop() {
    playing_ = false;
    for (std::size_t i = 0; i < pose_->animatedBones.size(); ++i)
        if (auto* nested = rig_->bones[i].nestedRig ? dynamic_cast<Armature*>(pose_->animatedBones[i].picture.get()) : nullptr)
            nested->stop();
}

std::vector<std::string> Armature::states() const {
    std::vector<std::string> names;
    for (const auto& [name, state] : rig_->states) names.push_back(name);
    return names;
}

std::vector<std::string> Armature::bones() const {
    std::vector<std::string> names;
    for (const Rig::Bone& bone : rig_->bones) names.push_back(bone.name);
    return names;
}

DisplayObject* Armature::bonePicture(std::string_view bone) const {
    const int index = rig_->boneIndex(bone);
    return index < 0 ? nullptr : pose_->animatedBones[std::size_t(index)].picture.get();
}

void Armature::setBonePicture(std::string_view bone, DisplayPtr picture) {
    const int index = rig_->boneIndex(bone);
    if (index < 0) return log::warn("The armature \"{}\" has no bone \"{}\"", rig_->name, bone);
    Pose::AnimatedBone& joint = pose_->animatedBones[std::size_t(index)];
    if (joint.picture == picture) return;
    // Keep the drawing order. The new picture takes the old picture's place. If the bone had no picture, find the next bone in
    // front of it that has a picture, and insert the new picture directly behind that picture.
    Sprite* home = joint.picture ? joint.picture->parent() : nullptr;
    int place = home ? home->indexOf(*joint.picture) : -1;
    if (!home) {
        home = this;
        place = childCount();
        for (std::size_t i = pose_->animatedBones.size(); i-- > std::size_t(index) + 1;)
            if (const auto& front = pose_->animatedBones[i].picture; front && front->parent() == this) place = indexOf(*front);
    }
    if (joint.picture) joint.picture->removeFromParent();
    joint.pictureReplaced = true;
    joint.shownRegionName.clear();
    joint.picture = std::move(picture);
    if (!joint.picture) return;
    joint.pictureMatrix = joint.picture->matrix();
    joint.alpha = joint.picture->alpha();
    home->addAt(joint.picture, std::min(place, home->childCount()));
    updatePose();
}

void Armature::moveBonePictureTo(std::string_view bone, Sprite& container, int index) {
    const int known = rig_->boneIndex(bone);
    if (known < 0) return log::warn("The armature \"{}\" has no bone \"{}\"", rig_->name, bone);
    const DisplayPtr picture = pose_->animatedBones[std::size_t(known)].picture;
    if (!picture) return;
    container.addAt(picture, index < 0 ? container.childCount() : index);
    updatePose();
}

namespace {

struct BonePose {
    BoneTransform transform;
    const std::string* pictureName = nullptr; // null: the bone's default picture
};

BonePose bonePoseAt(const std::vector<Armature::Rig::Keyframe>& keys, Ticks at) {
    BonePose moment;
    const Armature::Rig::Keyframe* before = nullptr;
    for (const auto& key : keys) {
        if (key.time > at) {
            // Before the first key, the bone moves from its rest pose to that key.
            const BoneTransform from = before ? before->transform : BoneTransform();
            const Ticks start = before ? before->time : 0;
            moment.transform =
                key.ease
                    ? from.interpolatedTo(key.transform, easedProgress(*key.ease, double(at - start) / double(key.time - start)))
                    : from;
            return moment;
        }
        before = &key;
        if (!key.pictureName.empty()) moment.pictureName = &key.pictureName;
    }
    if (before) moment.transform = before->transform;
    return moment;
}

} // namespace

// Updates all pictures to the current time of the animation, including pictures that moveBonePictureTo() has moved to other
// containers.
void Armature::updatePose() {
    static const std::vector<Rig::Keyframe> still;
    std::vector<Matrix> places(rig_->bones.size());
    std::vector<double> opacities(rig_->bones.size(), 1);
    for (const int index : rig_->parentsFirst) {
        const auto i = std::size_t(index);
        const Rig::Bone& bone = rig_->bones[i];
        Pose::AnimatedBone& joint = pose_->animatedBones[i];
        const auto track = pose_->state ? pose_->state->tracks.find(index) : decltype(pose_->state->tracks.end())();
        const bool moves = pose_->state && track != pose_->state->tracks.end();
        const BonePose moment = bonePoseAt(moves ? track->second : still, pose_->elapsed);
        joint.currentTransform =
            pose_->fadeElapsed < pose_->fadeDuration
                ? joint.startTransform.interpolatedTo(moment.transform, double(pose_->fadeElapsed) / double(pose_->fadeDuration))
                : moment.transform;

        // The animation rotates and scales the bone about the bone's own origin.
        const BoneTransform& rest = bone.restTransform;
        const BoneTransform now{rest.x + joint.currentTransform.x,
                                rest.y + joint.currentTransform.y,
                                rest.rotation + joint.currentTransform.rotation,
                                rest.scaleX * joint.currentTransform.scaleX,
                                rest.scaleY * joint.currentTransform.scaleY,
                                rest.opacity * joint.currentTransform.opacity};
        const bool hangs = bone.parent >= 0;
        places[i] = hangs ? places[std::size_t(bone.parent)] * now.matrix() : now.matrix();
        opacities[i] = hangs ? opacities[std::size_t(bone.parent)] * now.opacity : now.opacity;

        if (!joint.picture || !joint.picture->parent()) continue;
        const std::string& wanted = moment.pictureName ? *moment.pictureName : bone.pictureName;
        if (!joint.pictureReplaced && !bone.nestedRig && atlas_ && wanted != joint.shownRegionName) {
            auto& picture = static_cast<Picture&>(*joint.picture);
            picture.setTexture(atlas_->find(wanted), true);
            joint.alignPicture(picture, bone, wanted);
        }
        const Sprite* home = joint.picture->parent();
        joint.picture->setMatrix((home == this ? places[i] : matrixTo(*home) * places[i]) * joint.pictureMatrix);
        joint.picture->setAlpha(opacities[i] * joint.alpha);
    }
}

void Armature::finish() {
    playing_ = false;
    dispatch(COMPLETE, state_);
}

void Armature::advance(Ticks time) {
    advanceAborted_ = false;
    for (std::size_t i = 0; i < pose_->animatedBones.size(); ++i) {
        if (!rig_->bones[i].nestedRig || pose_->animatedBones[i].pictureReplaced) continue;
        const DisplayPtr nested = pose_->animatedBones[i].picture; // keeps the picture alive, because a listener may replace it
        if (nested && nested->isAlive()) static_cast<Armature&>(*nested).advance(time);
        if (!isAlive()) return;
    }
    if (!playing_) return;
    if (pose_->isStateMissing) return finish();
    const Rig::State& state = *pose_->state;
    const int run = pose_->playCallCount;
    pose_->fadeElapsed = std::min(pose_->fadeDuration, pose_->fadeElapsed + time);
    pose_->elapsed += time;
    while (pose_->elapsed >= state.duration) {
        const bool endless = pose_->repetitionsLeft == 0;
        if (state.duration == 0 && endless) {
            pose_->elapsed = 0;
            break;
        }
        if (pose_->repetitionsLeft == 1) {
            pose_->elapsed = state.duration;
            updatePose();
            return finish();
        }
        if (!endless) --pose_->repetitionsLeft;
        if (state.duration > 0) pose_->elapsed -= state.duration;
        dispatch(LOOP, state_);
        if (!isAlive() || advanceAborted_ || !playing_ || pose_->playCallCount != run) return;
    }
    updatePose();
}

void Armature::dispose() {
    // Also dispose of pictures that moveBonePictureTo() has moved to other containers, because nothing would move or remove these
    // pictures any more.
    const std::vector<Pose::AnimatedBone> joints = std::move(pose_->animatedBones);
    pose_->animatedBones.assign(joints.size(), {});
    playing_ = false;
    for (const Pose::AnimatedBone& joint : joints)
        if (joint.picture && joint.picture->parent() != this) joint.picture->dispose();
    Sprite::dispose();
}

Clock& armatureClock() {
    // The clock is never deleted, because static objects may still remove armatures from it when the program ends.
    static Clock* const shared = new Clock;
    if (!clock().contains(*shared)) clock().add(*shared);
    return *shared;
}

} // namespace rt
