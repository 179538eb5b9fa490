#include "runtime/skeleton/Armature.h"

#include "runtime/data/Log.h"
#include "runtime/display/Picture.h"
#include "runtime/skeleton/Skeleton.h"

#include <algorithm>
#include <utility>

namespace rt {

namespace {

struct BonePose {
    BoneTransform transform;                  // relative to the rest pose or to the parent bone
    const std::string* pictureName = nullptr; // null: the bone's default picture
};

} // namespace

struct Armature::AnimationState {
    struct AnimatedBone {
        // Must be called when the picture shows another region of the atlas. Places the picture so that its pivot lies at the
        // bone's origin.
        void alignPicture(Picture& regionPicture, const Rig::Bone& bone) {
            const Rect area = regionPicture.localBounds();
            const Point pivot = bone.pivot.value_or(Point{area.width / 2, area.height / 2});
            regionPicture.setPivot(pivot.x, pivot.y);
            matrixRelativeToBone = {1, 0, 0, 1, -pivot.x, -pivot.y};
        }
        void showRegion(const std::string& regionName, const Atlas& atlas, const Rig::Bone& bone) {
            if (regionName == shownRegionName) return;
            auto& regionPicture = static_cast<Picture&>(*picture);
            regionPicture.setTextureAndSize(atlas.find(regionName));
            alignPicture(regionPicture, bone);
            shownRegionName = regionName;
        }

        DisplayObjectPtr picture;
        Matrix matrixRelativeToBone; // position, scale and rotation of the picture
        double alphaRelativeToBone = 1;
        // How the animation changes the bone's rest pose: now, and when the current state began.
        BoneTransform changeFromRestPose, oldChangeFromRestPose;
        // True if setBonePicture() has replaced the picture. The animation still moves the new picture, but does not change what
        // it shows.
        bool pictureReplaced = false;
        std::string shownRegionName; // name of the atlas region that the picture shows; not used if `pictureReplaced` is true
    };
    // Returns the armature that a bone shows. Returns null if the bone shows a picture, or if setBonePicture() has replaced the
    // armature.
    ArmaturePtr nestedArmature(const Rig& rig, std::size_t bone) const {
        const bool showsArmature = rig.bones[bone].nestedRig && !animatedBones[bone].pictureReplaced;
        return showsArmature ? std::static_pointer_cast<Armature>(animatedBones[bone].picture) : nullptr;
    }

    // Nested armatures are not on a clock, so advance() calls this function. Stops if a listener disposes of `owner`.
    void advanceNestedArmatures(const Armature& owner, Ticks time) const {
        for (std::size_t i = 0; i < animatedBones.size() && owner.isAlive(); ++i) {
            const ArmaturePtr nested = nestedArmature(*owner.rig_, i); // a shared_ptr, because a listener may replace it
            if (nested && nested->isAlive()) nested->advance(time);
        }
    }

    // Returns how the animation changes the bone's rest pose now. Directly after play(), this is a mixture of the bone's old pose
    // and the new state, whose change is `newChange`.
    BoneTransform blendedWithOldPose(const AnimatedBone& bone, const BoneTransform& newChange) const {
        const bool isFading = fadeElapsed < fadeDuration;
        return isFading ? bone.oldChangeFromRestPose.interpolatedTo(newChange, double(fadeElapsed) / double(fadeDuration))
                        : newChange;
    }

    // Called by play(). If a listener of the old animation has called play(), the old animation does not continue after this
    // listener.
    void stopCurrentAnimation() {
        wasPlayCalled = true;
        elapsed = fadeElapsed = fadeDuration = 0;
    }

    // Starts an animation. During the time `fade`, the bones move gradually from their current places into the animation.
    void startAnimation(const Rig::State& animation, int repetitions, Ticks fade) {
        currentAnimation = &animation;
        repetitionsLeft = repetitions;
        fadeDuration = fade;
        for (AnimatedBone& bone : animatedBones) bone.oldChangeFromRestPose = bone.changeFromRestPose;
    }

    BonePose updateBone(std::size_t index, const Rig::Bone& bone);

    std::vector<AnimatedBone> animatedBones; // one entry for each bone, in the order of Rig::bones
    const Rig::State* currentAnimation = nullptr;
    Ticks elapsed = 0;                       // time since the start of the current repetition
    Ticks fadeDuration = 0, fadeElapsed = 0; // the fade from the previous pose
    static constexpr int endless = 0;
    int repetitionsLeft = endless; // includes the current repetition
    bool wasPlayCalled = false;    // true if play() was called since the last event NEXT_REPETITION was sent
    // True if play() was called with a state that does not exist. The next call of advance() then sends the event COMPLETE, but
    // plays no animation.
    bool isStateMissing = false;
};

Armature::Armature(std::shared_ptr<const Rig> rig, AtlasPtr atlas)
    : rig_(std::move(rig)), atlas_(std::move(atlas)), animationState_(std::make_unique<AnimationState>()) {
    animationState_->animatedBones.resize(rig_->bones.size());
}

Armature::~Armature() = default;

// Creates the pictures of this figure. An armature is an animated figure that consists of bones, and each bone carries a picture.
// Called once, directly after the armature was created. `rig_` contains the bones and animations from the figure's file.
// `animationState_` contains the bones' current positions and pictures.
void Armature::onCreated() {
    Sprite::onCreated();
    setName(rig_->name);
    for (std::size_t i = 0; i < rig_->bones.size(); ++i) {
        const Rig::Bone& bone = rig_->bones[i];
        AnimationState::AnimatedBone& animatedBone = animationState_->animatedBones[i];

        // Create what the bone carries: another armature, or a picture from the atlas. An atlas is a large picture that contains
        // many small ones.
        if (bone.nestedRig) {
            animatedBone.picture = make<Armature>(bone.nestedRig, atlas_);
        } else if (!bone.pictureName.empty()) {
            const auto picture = make<Picture>(atlas_ ? atlas_->find(bone.pictureName) : TexturePtr());
            animatedBone.alignPicture(*picture, bone);       // puts the picture's pivot at the bone
            animatedBone.shownRegionName = bone.pictureName; // updatePose() changes the picture if it needs another one
            animatedBone.picture = picture;
        }
        if (!animatedBone.picture) continue; // the bone carries nothing

        // Show the picture in front of the pictures of all earlier bones.
        animatedBone.picture->setName(bone.name);
        add(animatedBone.picture);
    }

    // Move all pictures to their bones.
    updatePose();
}

// Starts an animation of this figure. An armature is a figure that consists of bones, and each bone carries a picture. After this
// call, advance() moves the bones in every game step.
// - stateName: name of the animation
// - times: number of repetitions; 0: endless; -1: as in the figure's file
// - fadeIn: seconds in which the bones move from their current places into the animation; -1: as in the figure's file
//
// Returns false if the figure has no such animation. The game may still wait for its end, so the next call of advance() sends the
// event COMPLETE.
bool Armature::play(std::string_view stateName, int times, double fadeIn) {
    const auto found = rig_->states.find(stateName);
    const bool exists = found != rig_->states.end();
    state_ = stateName;
    playing_ = true;
    animationState_->stopCurrentAnimation();
    animationState_->isStateMissing = !exists; // if true, advance() only sends COMPLETE
    if (!exists) {
        log::warn("The armature \"{}\" has no state \"{}\"", rig_->name, state_);
        return false;
    }

    const Rig::State& animation = found->second;
    const int repetitions = times < 0 ? animation.repetitions : times;
    const Ticks fade = ticks(fadeIn < 0 ? animation.fadeInSeconds : fadeIn);
    animationState_->startAnimation(animation, repetitions, fade);
    playNestedArmatures(); // a bone can also carry another figure
    updatePose();          // moves the bones and their pictures
    return true;
}

// Called when the figure starts an animation. A bone can carry another figure, which is called a nested armature. This function
// also starts an animation of each nested armature. A state is an animation with a name.
void Armature::playNestedArmatures() {
    // The animations that the figure's file selects for the nested armatures. The key is the index of the bone.
    const auto& nestedStates = animationState_->currentAnimation->nestedStates;
    for (std::size_t boneIndex = 0; boneIndex < rig_->bones.size(); ++boneIndex) {
        const ArmaturePtr nestedArmature = animationState_->nestedArmature(*rig_, boneIndex);
        if (!nestedArmature) continue; // the bone shows a picture

        // If the file selects no animation, play the animation that has the same name as the figure's animation.
        const auto nestedState = nestedStates.find(int(boneIndex));
        if (nestedState != nestedStates.end())
            nestedArmature->play(nestedState->second);
        else if (nestedArmature->rig_->states.contains(state_))
            nestedArmature->play(state_);
    }
}

void Armature::stop() {
    playing_ = false;
    for (std::size_t i = 0; i < animationState_->animatedBones.size(); ++i) {
        if (!rig_->bones[i].nestedRig) continue;
        if (auto* nestedArmature = dynamic_cast<Armature*>(animationState_->animatedBones[i].picture.get()))
            nestedArmature->stop();
    }
}

std::vector<std::string> Armature::stateNames() const {
    std::vector<std::string> names;
    for (const auto& [name, state] : rig_->states) names.push_back(name);
    return names;
}

std::vector<std::string> Armature::boneNames() const {
    std::vector<std::string> names;
    for (const Rig::Bone& bone : rig_->bones) names.push_back(bone.name);
    return names;
}

DisplayObject* Armature::bonePicture(std::string_view bone) const {
    const int index = rig_->boneIndex(bone);
    return index < 0 ? nullptr : animationState_->animatedBones[std::size_t(index)].picture.get();
}

// Called when a bone gets a new picture. Returns the container into which the new picture must be inserted, and the picture's
// place among the other objects in this container.
Armature::PicturePlace Armature::placeForNewPicture(std::size_t bone) {
    // If the bone has a visible picture, the new picture takes its place. The old picture may be in another container than this
    // armature, because the game can call moveBonePictureTo().
    const DisplayObjectPtr& oldPicture = animationState_->animatedBones[bone].picture;
    Sprite* const oldContainer = oldPicture ? oldPicture->parent() : nullptr;
    if (oldContainer) return {oldContainer, oldContainer->indexOf(*oldPicture)};

    // Otherwise, the new picture belongs into this armature. Later bones are in front of this bone. So insert the picture
    // directly behind the picture of the next bone that has one.
    for (std::size_t i = bone + 1; i < animationState_->animatedBones.size(); ++i) {
        const DisplayObjectPtr& pictureInFront = animationState_->animatedBones[i].picture;
        if (pictureInFront && pictureInFront->parent() == this) return {this, indexOf(*pictureInFront)};
    }
    return {this, childCount()}; // in front of all other pictures
}

// Replaces the picture of a bone. For example, the figure that marks the player's level on the map carries the player's photo.
// `picture` can be null. The bone then shows nothing.
void Armature::setBonePicture(std::string_view bone, DisplayObjectPtr picture) {
    // Find the bone by its name.
    const int boneIndex = rig_->boneIndex(bone);
    if (boneIndex < 0) {
        log::warn("The armature \"{}\" has no bone \"{}\"", rig_->name, bone);
        return;
    }
    AnimationState::AnimatedBone& animatedBone = animationState_->animatedBones[std::size_t(boneIndex)];
    if (animatedBone.picture == picture) return;

    // Remove the old picture. Find its place first, because the new picture needs the same place.
    const PicturePlace place = placeForNewPicture(std::size_t(boneIndex));
    if (animatedBone.picture) animatedBone.picture->removeFromParent();

    // Remember the new picture. From now on, the animation moves this picture, but does not replace it.
    animatedBone.pictureReplaced = true;
    animatedBone.picture = std::move(picture);
    if (!animatedBone.picture) return;

    // The game may have moved, scaled or rotated the new picture, or made it transparent. Keep these changes relative to the
    // bone.
    animatedBone.matrixRelativeToBone = animatedBone.picture->matrix();
    animatedBone.alphaRelativeToBone = animatedBone.picture->alpha();

    // Show the new picture, and move it to the bone.
    place.container->addAt(animatedBone.picture, place.childIndex);
    updatePose();
}

// Moves the picture of a bone into another container, for example to show it behind other objects. An armature is an animated
// figure. Its bones still move the picture after this call. `index`: the picture's place in the container, from back to front; if
// it is negative, the picture is in front of all other objects.
void Armature::moveBonePictureTo(std::string_view bone, Sprite& container, int index) {
    // Find the bone by its name.
    const int boneIndex = rig_->boneIndex(bone);
    if (boneIndex < 0) {
        log::warn("The armature \"{}\" has no bone \"{}\"", rig_->name, bone);
        return;
    }

    // Move its picture. addAt() also removes the picture from its old container.
    const DisplayObjectPtr picture = animationState_->animatedBones[std::size_t(boneIndex)].picture;
    if (!picture) return;
    container.addAt(picture, index < 0 ? container.childCount() : index);

    // The new container has other coordinates. So calculate again where the picture must be.
    updatePose();
}

namespace {

// Returns the keyframes of a bone; empty: the state does not move the bone, or `state` is null.
const std::vector<Armature::Rig::Keyframe>& keyframesOf(const Armature::Rig::State* state, int boneIndex) {
    static const std::vector<Armature::Rig::Keyframe> none;
    if (!state) return none;
    const auto track = state->tracks.find(boneIndex);
    return track == state->tracks.end() ? none : track->second;
}

// Returns how an animation changes a bone at this time, compared with the bone's rest pose. The rest pose is the bone's position
// without an animation. `keys` are the bone's keyframes, sorted by time. Each keyframe says how the bone is changed at a certain
// time. Between two keyframes, the bone moves gradually.
BonePose bonePoseAt(Ticks time, const std::vector<Armature::Rig::Keyframe>& keys) {
    BonePose pose;
    const Armature::Rig::Keyframe* lastKey = nullptr; // the last keyframe that the bone has reached; null: none yet

    // Find the two keyframes between which the bone is at this time.
    for (const auto& nextKey : keys) {
        if (nextKey.time > time) {
            // The bone is on its way from `lastKey` to `nextKey`. If `nextKey` is the first keyframe, the bone comes from its
            // rest pose.
            const BoneTransform start = lastKey ? lastKey->transform : BoneTransform(); // BoneTransform(): rest pose
            const Ticks startTime = lastKey ? lastKey->time : 0;
            // The part of the time between the two keyframes that has passed, from 0 to 1.
            const double share = double(time - startTime) / double(nextKey.time - startTime);

            // Without an easing, the bone does not move gradually. It waits at `start`, and jumps when the time of `nextKey` has
            // come.
            const bool jumpsToNextKey = !nextKey.ease;
            pose.transform =
                jumpsToNextKey ? start : start.interpolatedTo(nextKey.transform, easedProgress(*nextKey.ease, share));
            return pose;
        }

        // The bone has already reached this keyframe. If the keyframe has a new picture, the bone shows it until a later keyframe
        // changes it.
        lastKey = &nextKey;
        if (!nextKey.pictureName.empty()) pose.pictureName = &nextKey.pictureName;
    }

    // The bone has reached all keyframes. It stays at the last one.
    if (lastKey) pose.transform = lastKey->transform;
    return pose;
}

// Applies the change that an animation makes to a bone's rest pose. The bone rotates and scales about its own origin.
BoneTransform combined(const BoneTransform& rest, const BoneTransform& change) {
    return {rest.x + change.x,           rest.y + change.y,           rest.rotation + change.rotation,
            rest.scaleX * change.scaleX, rest.scaleY * change.scaleY, rest.opacity * change.opacity};
}

} // namespace

// Moves a bone to the current time of the animation. Returns its new pose relative to its parent bone.
BonePose Armature::AnimationState::updateBone(std::size_t index, const Rig::Bone& bone) {
    AnimatedBone& animatedBone = animatedBones[index];
    const BonePose change = bonePoseAt(elapsed, keyframesOf(currentAnimation, int(index)));
    animatedBone.changeFromRestPose = blendedWithOldPose(animatedBone, change.transform);
    return {combined(bone.restTransform, animatedBone.changeFromRestPose), change.pictureName};
}

// Moves all bones and their pictures to the current time of the animation. Called in every game step while the animation runs,
// and when a picture has changed.
void Armature::updatePose() {
    // The position and the opacity of each bone in this figure.
    std::vector<Matrix> bonesInArmature(rig_->bones.size());
    std::vector<double> opacities(rig_->bones.size(), 1);

    // Begin with the parents, because each bone moves and fades together with its parent. For example, a hand moves together with
    // its arm.
    for (const int boneIndex : rig_->parentsFirstOrder) {
        const auto i = std::size_t(boneIndex);
        const Rig::Bone& bone = rig_->bones[i];
        const BonePose pose = animationState_->updateBone(i, bone); // relative to the parent bone
        bonesInArmature[i] = pose.transform.matrix();
        opacities[i] = pose.transform.opacity;

        // Up to here, the position and the opacity are relative to the parent. Add the parent's own position and opacity.
        const bool hasParent = bone.parent >= 0;
        if (hasParent) {
            const auto parent = std::size_t(bone.parent);
            bonesInArmature[i] = bonesInArmature[parent] * bonesInArmature[i];
            opacities[i] *= opacities[parent];
        }

        // Move the bone's picture to the bone. The animation may also change which picture the bone shows.
        const DisplayObjectPtr& picture = animationState_->animatedBones[i].picture;
        const bool isPictureShown = picture && picture->parent();
        if (!isPictureShown) continue;
        updateShownPicture(i, pose.pictureName);
        movePictureToBone(i, bonesInArmature[i], opacities[i]);
    }
}

// Lets a bone show this picture from the atlas; null: the bone's default picture. Does nothing if the bone shows another
// armature, or a picture from setBonePicture().
void Armature::updateShownPicture(std::size_t bone, const std::string* pictureName) {
    const Rig::Bone& rigBone = rig_->bones[bone];
    AnimationState::AnimatedBone& animatedBone = animationState_->animatedBones[bone];
    const bool showsAtlasRegion = atlas_ && !animatedBone.pictureReplaced && !rigBone.nestedRig;
    if (showsAtlasRegion) animatedBone.showRegion(pictureName ? *pictureName : rigBone.pictureName, *atlas_, rigBone);
}

// Places the bone's picture at the bone. `boneInArmature` is the bone's position, scale and rotation in this armature.
void Armature::movePictureToBone(std::size_t bone, const Matrix& boneInArmature, double boneOpacity) {
    const AnimationState::AnimatedBone& animatedBone = animationState_->animatedBones[bone];
    const Sprite& container = *animatedBone.picture->parent();
    const bool isInThisArmature = &container == this; // false if moveBonePictureTo() has moved the picture to another container
    const Matrix boneInContainer = isInThisArmature ? boneInArmature : matrixTo(container) * boneInArmature;
    animatedBone.picture->setMatrix(boneInContainer * animatedBone.matrixRelativeToBone);
    animatedBone.picture->setAlpha(boneOpacity * animatedBone.alphaRelativeToBone);
}

void Armature::endAnimation() {
    playing_ = false;
    dispatch(COMPLETE, state_);
}

// Called when a repetition of the animation has ended, and sends the event NEXT_REPETITION. Returns false if a listener has
// stopped the animation, started another one, or removed or disposed of the figure. The old animation must then not continue.
bool Armature::startNextRepetition() {
    const bool isEndless = animationState_->repetitionsLeft == AnimationState::endless;
    if (!isEndless) --animationState_->repetitionsLeft;
    animationState_->wasPlayCalled = false;
    dispatch(NEXT_REPETITION, state_);
    return isAlive() && playing_ && !animationState_->wasPlayCalled && !wasRemovedOrRestarted_;
}

// Called in every game step. Continues the animations of the figures that the bones carry, and then the animation of this figure.
// `time` is the game time since the last step.
void Armature::advance(Ticks time) {
    wasRemovedOrRestarted_ = false;                       // becomes true if a listener removes this figure from its clock
    animationState_->advanceNestedArmatures(*this, time); // a listener of these figures may stop or dispose of this figure
    if (isAlive() && playing_) advanceAnimation(time);
}

// Moves the bones and their pictures. Sends the event NEXT_REPETITION between two repetitions of the animation, and the event
// COMPLETE after the last one. `time` is the game time since the last step.
void Armature::advanceAnimation(Ticks time) {
    // If play() was called with an animation that does not exist, only send COMPLETE, because the game may be waiting for it.
    if (animationState_->isStateMissing) return endAnimation();

    // At its start, an animation fades in: the bones move gradually from their old places into the animation.
    animationState_->fadeElapsed = std::min(animationState_->fadeDuration, animationState_->fadeElapsed + time);

    // An animation with the duration 0 is a single pose. If it is repeated endlessly, it has no end, so only show this pose.
    const Ticks duration = animationState_->currentAnimation->duration;
    const bool isEndlessPose = duration == 0 && animationState_->repetitionsLeft == AnimationState::endless;
    if (isEndlessPose) return updatePose();

    // If the animation is very short, several repetitions can end in one game step.
    animationState_->elapsed += time;
    while (animationState_->elapsed >= duration) {
        const bool wasLastRepetition = animationState_->repetitionsLeft == 1;
        if (wasLastRepetition) {
            animationState_->elapsed = duration; // the bones stay at the end of the animation
            updatePose();
            return endAnimation(); // sends COMPLETE
        }

        animationState_->elapsed -= duration;
        const bool wasStoppedByListener = !startNextRepetition(); // sends NEXT_REPETITION
        if (wasStoppedByListener) return;
    }
    updatePose();
}

// Takes the figure off the stage for good, together with all its pictures.
void Armature::dispose() {
    playing_ = false;

    // Take all pictures away from the bones first. While the pictures are disposed of, their listeners may still call functions
    // of this armature. These functions must not find the old pictures any more.
    const std::vector<AnimationState::AnimatedBone> oldBones =
        std::exchange(animationState_->animatedBones, std::vector<AnimationState::AnimatedBone>(rig_->bones.size()));

    // Dispose of the pictures that moveBonePictureTo() has moved to other containers.
    for (const AnimationState::AnimatedBone& bone : oldBones)
        if (bone.picture && bone.picture->parent() != this) bone.picture->dispose();

    // Dispose of this armature and of all pictures in it.
    Sprite::dispose();
}

Clock& armatureClock() {
    // The clock is never deleted, because static objects may still remove armatures from it when the program ends.
    static Clock* const shared = new Clock;
    if (!clock().contains(*shared)) clock().add(*shared);
    return *shared;
}

} // namespace rt
