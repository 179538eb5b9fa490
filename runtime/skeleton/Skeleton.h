#pragma once

#include "runtime/anim/Easing.h"
#include "runtime/anim/Time.h"
#include "runtime/skeleton/Armature.h"

#include <map>
#include <optional>

namespace rt {

// Position, rotation, scale and opacity of a bone: either its rest pose, or the difference from that pose.
struct Bend {
    double x = 0, y = 0, rotation = 0, scaleX = 1, scaleY = 1, opacity = 1; // rotation in degrees

    Bend towards(const Bend& end, double share) const;
    Matrix matrix() const;
};

struct Armature::Rig {
    struct Bone {
        std::string name, picture;
        int parent = -1; // index in `bones`; -1: none
        Bend rest;
        std::optional<Point> pivot;        // the point of the picture at the bone's origin; none: the picture's centre
        std::shared_ptr<const Rig> nested; // shown instead of a picture; null: none
    };
    struct Key {
        Ticks at = 0;
        Bend bend;
        std::optional<Ease> ease; // easing of the movement from the previous key; none: the bone jumps
        std::string picture;      // shown from this key on; empty: the picture does not change
    };
    struct State {
        Ticks length = 0;
        int times = 1; // 0 = for ever
        double fadeIn = 0;
        std::map<int, std::vector<Key>> tracks; // keys by index of the bone
        // States that nested armatures play, by index of the bone. Without an entry, a nested armature plays the state of the
        // same name.
        std::map<int, std::string> nestedStates;
    };

    std::string name;
    std::vector<Bone> bones; // back to front
    std::vector<int> order;  // indices of all bones, parents before their children
    std::map<std::string, State, std::less<>> states;

    int find(std::string_view bone) const;
};

class Skeleton {
public:
    std::string name;
    std::map<std::string, std::shared_ptr<Armature::Rig>, std::less<>> armatures;
};

} // namespace rt
