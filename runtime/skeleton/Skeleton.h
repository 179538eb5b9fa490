#pragma once

#include "runtime/anim/Easing.h"
#include "runtime/anim/Time.h"
#include "runtime/skeleton/Armature.h"

#include <map>
#include <optional>

namespace rt {

// Position, rotation, scale and opacity of a bone. This is either the bone's rest pose, or a change that is applied to the rest
// pose.
struct BoneTransform {
    double x = 0, y = 0, rotation = 0, scaleX = 1, scaleY = 1, opacity = 1; // rotation in degrees

    BoneTransform interpolatedTo(const BoneTransform& end, double share) const; // `share`: 0 = this pose, 1 = `end`
    Matrix matrix() const;
};

struct Armature::Rig {
    struct Bone {
        std::string name, pictureName;
        int parent = -1; // index of the parent bone; -1: no parent
        BoneTransform restTransform;
        std::optional<Point> pivot; // the point of the picture that lies at the bone's origin; none: the picture's centre
        std::shared_ptr<const Rig> nestedRig; // an armature that the bone shows instead of a picture; null: no armature
    };
    struct Keyframe {
        Ticks time = 0;
        BoneTransform transform;
        std::optional<Ease> ease; // easing of the movement from the previous key; none: the bone jumps to this key
        std::string pictureName;  // the picture that the bone shows from this key on; empty: the picture does not change
    };
    struct State {
        Ticks duration = 0;
        int repetitions = 1; // 0: endless
        double fadeInSeconds = 0;
        std::map<int, std::vector<Keyframe>> tracks; // the keyframes of each bone, by the bone's index
        // The states that nested armatures play during this state. The key is the index of the bone that contains the nested
        // armature. By default, a nested armature plays the state that has the same name as this state.
        std::map<int, std::string> nestedStates;
    };

    std::string name;
    std::vector<Bone> bones;            // back to front
    std::vector<int> parentsFirstOrder; // indices of all bones, parents before their children
    std::map<std::string, State, std::less<>> states;

    int boneIndex(std::string_view bone) const;
};

class Skeleton {
public:
    std::string name;
    std::map<std::string, std::shared_ptr<Armature::Rig>, std::less<>> armatures;
};

} // namespace rt
