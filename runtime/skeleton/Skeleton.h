#pragma once

#include "runtime/anim/Easing.h"
#include "runtime/anim/Time.h"
#include "runtime/skeleton/Armature.h"

#include <map>
#include <optional>

namespace rt {

// How far a bone has left its rest.
struct Bend {
    double x = 0, y = 0, rotation = 0, scaleX = 1, scaleY = 1, opacity = 1; // rotation in degrees

    Bend towards(const Bend& end, double share) const;
    Matrix matrix() const;
};

struct Armature::Rig {
    struct Bone {
        std::string name, picture;
        int parent = -1; // always an earlier one in `order`
        Bend rest;
        std::optional<Point> pivot;        // the point of the picture that lies on the bone; none: its centre
        std::shared_ptr<const Rig> nested; // an armature in place of a picture
    };
    struct Key {
        Ticks at = 0;
        Bend bend;
        std::optional<Ease> ease; // of the way to this key; none: it jumps there
        std::string picture;      // from here on; empty: the one before
    };
    struct State {
        Ticks length = 0;
        int times = 1; // 0 = for ever
        double fadeIn = 0;
        std::map<int, std::vector<Key>> tracks;  // by bone
        std::map<int, std::string> nestedStates; // by bone; others play the state of the same name
    };

    std::string name;
    std::vector<Bone> bones; // back to front
    std::vector<int> order;  // parents first
    std::map<std::string, State, std::less<>> states;

    int find(std::string_view bone) const;
};

class Skeleton {
public:
    std::string name;
    std::map<std::string, std::shared_ptr<Armature::Rig>, std::less<>> armatures;
};

} // namespace rt
