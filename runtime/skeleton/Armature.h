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

// What a skeleton file says, read once and shared by all armatures that are built from it. Its form: art/skeletons/README.md.
class Skeleton;
using SkeletonPtr = std::shared_ptr<const Skeleton>;
SkeletonPtr parseSkeleton(std::string_view json);          // none and a log line when it is damaged
const std::string& skeletonName(const Skeleton& skeleton); // as the file says

// Holds skeletons and atlases by name and builds armatures from them. A name that is used again replaces what it stood for;
// armatures that are already built keep theirs.
class ArmatureFactory {
public:
    ArmatureFactory();
    ~ArmatureFactory();
    bool addSkeleton(std::string name, std::string_view json); // false and a log line when it is damaged
    void addSkeleton(std::string name, SkeletonPtr skeleton);
    void addAtlas(std::string name, AtlasPtr atlas);
    void removeSkeleton(std::string_view name);
    void removeAtlas(std::string_view name);
    bool hasSkeleton(std::string_view name) const;
    // Without a skeleton's name, the one that knows the armature. Pictures come from the atlas of the same name as the skeleton
    // unless another is named; without an atlas they are missing. None and a log line for an unknown armature.
    ArmaturePtr build(std::string_view armature, std::string_view skeleton = {}, std::string_view atlas = {}) const;

private:
    struct Data;
    std::shared_ptr<Data> data_;
};

// A tree of moving bones, shown as a sprite. Moves while it is on a clock (see armatureClock), and rests on the last pose.
class Armature : public Sprite, public Animatable {
public:
    static constexpr const char* COMPLETE = "complete"; // once, at the end of a counted run; data: the state's name
    static constexpr const char* LOOP = "loop";         // at the end of every round but the last

    struct Rig; // the skeleton's data, shared
    Armature(std::shared_ptr<const Rig> rig, AtlasPtr atlas);
    ~Armature() override;

    // times: -1 = as the state says, 0 = for ever; fadeIn: seconds, -1 = as the state says. False and a log line for an unknown
    // state; its end is then reported at the next step.
    bool play(std::string_view state, int times = -1, double fadeIn = -1);
    void stop();
    const std::string& state() const { return state_; }
    std::vector<std::string> states() const;
    bool playing() const { return playing_; }

    std::vector<std::string> bones() const;                  // back to front
    DisplayObject* bonePicture(std::string_view bone) const; // what hangs on it now
    // Its own place, scale and alpha at this moment count from the bone's origin. The old picture is only removed; none leaves
    // the bone empty.
    void setBonePicture(std::string_view bone, DisplayPtr picture);
    // Lets the bone's picture live in another container, at the same place on screen, while the armature keeps moving it. It goes
    // when the armature is freed.
    void moveBoneTo(std::string_view bone, Sprite& container, int index = -1);

    void advance(Ticks time) override;
    void dispose() override;

protected:
    void created() override;

private:
    struct Pose;
    void pose();
    void finish();
    std::shared_ptr<const Rig> rig_;
    AtlasPtr atlas_;
    std::unique_ptr<Pose> pose_;
    std::string state_;
    bool playing_ = false;
};

Clock& armatureClock(); // one for all armatures, advanced once a frame inside the global clock

} // namespace rt
