#include "Clip.h"

#include "Drawing.h"
#include "runtime/anim/Easing.h"
#include "runtime/data/Json.h"

#include <array>
#include <fmt/format.h>
#include <optional>
#include <utility>

namespace assetc {

namespace {

enum Property { X, Y, Rotate, ScaleX, ScaleY, Opacity, PropertyCount };

// "scale" sets both scales. It comes first, so that "scaleX" and "scaleY" can replace its value.
constexpr std::pair<const char*, Property> propertyNames[] = {
    {"x", X},          {"y", Y},           {"rotate", Rotate}, {"scale", ScaleX},
    {"scale", ScaleY}, {"scaleX", ScaleX}, {"scaleY", ScaleY}, {"opacity", Opacity},
};

struct Keyframe {
    double frame = 0;
    std::array<double, PropertyCount> values{0, 0, 0, 1, 1, 1};
    std::string ease;
};

// An animation need not run at a constant speed. `ease` names the way in which the speed changes. `time` is the elapsed part of
// the time between two keyframes, from 0 to 1. Returns how far the animation has come at this time: 0 is the first keyframe, and
// 1 is the second. Returns none if `ease` is unknown.
std::optional<double> animationProgress(const std::string& ease, double time) {
    // The names that an animation's file can contain. Without a name, the speed is constant.
    struct Named {
        std::string_view name;
        rt::Ease ease;
    };
    static constexpr Named known[] = {{"", rt::Ease::Linear},         {"linear", rt::Ease::Linear},   {"in", rt::Ease::InQuad},
                                      {"out", rt::Ease::OutQuad},     {"inout", rt::Ease::InOutQuad}, {"back", rt::Ease::OutBack},
                                      {"bounce", rt::Ease::OutBounce}};

    // With "step", nothing changes until the second keyframe.
    if (ease == "step") return time < 1 ? 0 : 1;

    for (const Named& one : known)
        if (one.name == ease) return rt::easedProgress(one.ease, time);
    return {};
}

bool isKnownEase(const std::string& ease) { return animationProgress(ease, 0).has_value(); }

// In an animation, a group of a drawing moves, turns, grows or fades. A keyframe says how the group looks at a certain frame.
// Reads the group's keyframes from the animation's JSON file.
std::vector<Keyframe> readKeyframes(const rt::Value& group) {
    std::vector<Keyframe> keys;
    for (const rt::Value& item : group["keys"].items()) {
        // Start with a copy of the previous keyframe, because the file contains only values that change.
        Keyframe key = keys.empty() ? Keyframe() : keys.back();

        key.frame = item["at"].number();
        key.ease = item["ease"].text(); // how the speed changes on the way to this keyframe

        // Replace the values that the file contains. If a value is missing, number() returns the old value.
        for (const auto& [name, property] : propertyNames)
            key.values[property] = item[std::string_view(name)].number(key.values[property]);
        keys.push_back(key);
    }
    return keys;
}

// An animation describes only some frames of a group, the keyframes. Returns the group's position, rotation, scale and opacity in
// any frame.
std::array<double, PropertyCount> valuesAt(const std::vector<Keyframe>& keys, double frame) {
    // Find the first keyframe after this frame.
    std::size_t next = 0;
    while (next < keys.size() && keys[next].frame <= frame) ++next;

    // Before the first keyframe and after the last keyframe, nothing changes.
    if (next == 0) return keys.front().values;
    if (next == keys.size()) return keys.back().values;

    // The frame lies between two keyframes. Calculate how far the animation has come from the first to the second: 0 to 1.
    const Keyframe &from = keys[next - 1], &to = keys[next];
    const double elapsedShare = (frame - from.frame) / (to.frame - from.frame);
    const double share = *animationProgress(to.ease, elapsedShare); // never empty, because Clip() rejects unknown easings

    // Mix the values of the two keyframes. For example, halfway between x = 10 and x = 20, x is 15.
    std::array<double, PropertyCount> values = from.values;
    for (std::size_t i = 0; i < PropertyCount; ++i) values[i] += (to.values[i] - values[i]) * share;
    return values;
}

} // namespace

// Reads the animation of a drawing from its JSON file. An animation moves, turns, scales and fades groups of the drawing. Throws
// a Fault if the file contains a mistake.
Clip::Clip(const fs::path& file, const Drawing& drawing) {
    const auto fail = [&](const std::string& reason) { throw Fault(fmt::format("{}: {}", file.string(), reason)); };

    // Read the general settings.
    std::string error;
    const std::optional<rt::Value> clip = rt::json::parse(readFile(file), &error);
    if (!clip) fail(error);
    frameCount_ = (*clip)["frames"].integer();
    needsStillPicture_ = (*clip)["still"].boolean(); // true: the game also needs a picture of the drawing without the animation
    if (frameCount_ < 1 || frameCount_ > 9999) fail("\"frames\" must be a number from 1 to 9999");

    // Read the animated groups.
    const rt::Value groups = (*clip)["groups"];
    for (const auto& [id, group] : groups.members()) {
        // Read the keyframes. A keyframe describes how the group looks in a certain frame.
        if (!drawing.hasGroup(id)) fail(fmt::format("the drawing has no group \"{}\"", id));
        const std::vector<Keyframe> keys = readKeyframes(group);
        if (keys.empty()) fail(fmt::format("\"{}\" has no keys", id));

        // Check the keyframes. An easing describes how the speed changes between two keyframes.
        for (std::size_t i = 0; i < keys.size(); ++i) {
            if (!isKnownEase(keys[i].ease)) fail(fmt::format("\"{}\": unknown easing \"{}\"", id, keys[i].ease));
            if (i > 0 && keys[i].frame <= keys[i - 1].frame)
                fail(fmt::format("\"{}\": the key at {} must come later than the previous key", id, keys[i].frame));
        }

        // For each frame, store the group's opacity and an SVG transformation. The pivot is the point around which the group
        // turns and grows. SVG applies the parts of a transformation from right to left:
        // 1. Move the pivot to (0, 0), because SVG turns and scales around this point.
        // 2. Scale the group, and then turn it.
        // 3. Move the pivot back, and the group to its place in this frame.
        const double pivotX = group["pivot"][0].number(), pivotY = group["pivot"][1].number();
        for (int frame = 0; frame < frameCount_; ++frame) {
            const auto v = valuesAt(keys, frame); // the position, rotation, scales and opacity in this frame
            poses_[id].push_back({fmt::format("translate({} {}) rotate({}) scale({} {}) translate({} {})", v[X] + pivotX,
                                              v[Y] + pivotY, v[Rotate], v[ScaleX], v[ScaleY], -pivotX, -pivotY),
                                  v[Opacity]});
        }
    }
}

const Clip::Pose* Clip::pose(const std::string& group, int frame) const {
    const auto known = poses_.find(group);
    return known == poses_.end() ? nullptr : &known->second[std::size_t(frame)];
}

} // namespace assetc
