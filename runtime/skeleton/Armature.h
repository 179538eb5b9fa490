#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

class Armature;
using ArmaturePtr = std::shared_ptr<Armature>;

// The data of a skeleton file. All armatures that are built from the file share this data. The file format is described in
// art/skeletons/README.md.
class Skeleton;
using SkeletonPtr = std::shared_ptr<const Skeleton>;
SkeletonPtr parseSkeleton(std::string_view json);          // returns null and logs the reason if the data is damaged
const std::string& skeletonName(const Skeleton& skeleton); // the name given in the file

// Keeps skeletons and atlases by name and builds armatures from them. Replacing a skeleton or atlas does not change armatures
// that already exist.
class ArmatureFactory {
public:
    ArmatureFactory();
    ~ArmatureFactory();
    bool addSkeleton(std::string name, std::string_view json); // returns false and logs the reason if the data is damaged
    void addSkeleton(std::string name, SkeletonPtr skeleton);
    void addAtlas(std::string name, AtlasPtr atlas);
    void removeSkeleton(std::string_view name);
    void removeAtlas(std::string_view name);
    bool hasSkeleton(std::string_view name) const;
    // Returns null if there is no such armature. If `skeleton` is empty, searches all skeletons. If `atlas` is empty, uses the
    // atlas with the skeleton's name.
    ArmaturePtr build(std::string_view armature, std::string_view skeleton = {}, std::string_view atlas = {}) const;

private:
    struct Data;
    std::shared_ptr<Data> assets_;
};

// An animated figure: a tree of bones that carry pictures. The figure only moves while it is on a clock (see armatureClock).
class Armature : public Sprite, public Animatable {
public:
    static constexpr const char* COMPLETE = "complete"; // the last repetition of the animation has ended; data: the state's name
    // Sent when a repetition has ended and the next one begins. data: the state's name.
    static constexpr const char* NEXT_REPETITION = "loop";

    struct Rig; // the part of the skeleton data that describes this armature
    Armature(std::shared_ptr<const Rig> rig, AtlasPtr atlas);
    ~Armature() override;

    // Plays a state, which is a named animation. If the armature has no such state, returns false, but still sends COMPLETE.
    // - times: number of repetitions; 0: endless; -1: as in the skeleton file
    // - fadeIn: seconds of the transition from the current pose; -1: as in the skeleton file
    bool play(std::string_view stateName, int times = -1, double fadeIn = -1);
    void stop();
    const std::string& state() const { return state_; }
    std::vector<std::string> stateNames() const;
    bool playing() const { return playing_; }

    std::vector<std::string> boneNames() const;              // names of all bones, back to front
    DisplayObject* bonePicture(std::string_view bone) const; // null: the bone has no picture
    // Replaces the bone's picture; null: the bone shows nothing. The new picture's position, scale and alpha are relative to the
    // bone. The old picture is not disposed of.
    void setBonePicture(std::string_view bone, DisplayObjectPtr picture);
    // Moves the bone's picture into another container. The armature still animates the picture, and also disposes of it.
    void moveBonePictureTo(std::string_view bone, Sprite& container, int index = -1);

    void advance(Ticks time) override;
    void dispose() override;

protected:
    void onCreated() override;

private:
    struct AnimationState;
    struct PicturePlace {
        Sprite* container;
        int childIndex;
    };
    void advanceAnimation(Ticks time);
    void updatePose();
    void updateShownPicture(std::size_t bone, const std::string* pictureName);
    void movePictureToBone(std::size_t bone, const Matrix& boneInArmature, double boneOpacity);
    void playNestedArmatures();
    PicturePlace placeForNewPicture(std::size_t bone);
    bool startNextRepetition();
    void endAnimation();
    std::shared_ptr<const Rig> rig_;
    AtlasPtr atlas_;
    std::unique_ptr<AnimationState> animationState_;
    std::string state_;
    bool playing_ = false;
};

Clock& armatureClock(); // the common clock of all armatures; the global clock advances it

} // namespace rt
