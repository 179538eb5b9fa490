#include "runtime/anim/Easing.h"

#include "runtime/data/Log.h"

#include <cmath>
#include <iterator>
#include <numbers>

namespace rt {
namespace {

double quadraticCurve(double s) { return s * s; }

double backCurve(double s) {
    constexpr double overshoot = 1.70158; // with this value, the curve falls to -10 % before it rises to 100 %
    return s * s * ((overshoot + 1) * s - overshoot);
}

// A ball that falls to the end value and bounces three times, less high each time: four parabolas.
double outBounceCurve(double s) {
    constexpr double strength = 7.5625, width = 2.75;
    if (s < 1 / width) return strength * s * s;
    if (s < 2 / width) return strength * (s - 1.5 / width) * (s - 1.5 / width) + 0.75;
    if (s < 2.5 / width) return strength * (s - 2.25 / width) * (s - 2.25 / width) + 0.9375;
    return strength * (s - 2.625 / width) * (s - 2.625 / width) + 0.984375;
}
double bounceCurve(double s) { return 1 - outBounceCurve(1 - s); }

// Oscillates around the start value. The amplitude grows until the end.
double elasticCurve(double s) {
    constexpr double period = 0.3;
    return -std::pow(2, 10 * (s - 1)) * std::sin((s - 1 - period / 4) * 2 * std::numbers::pi / period);
}

// Each kind of easing has one curve, which is used for "in". The variants "out", "in-out" and "out-in" are calculated from this
// curve.
using EasingCurve = double (*)(double);
enum class EaseDirection { In, Out, InOut, OutIn };
struct EasingDefinition {
    Ease ease;
    std::string_view name;
    EasingCurve easingCurve;
    EaseDirection direction;
};
constexpr EasingDefinition easings[] = {
    {Ease::Linear, "linear", nullptr, EaseDirection::In},
    {Ease::InQuad, "inQuad", quadraticCurve, EaseDirection::In},
    {Ease::OutQuad, "outQuad", quadraticCurve, EaseDirection::Out},
    {Ease::InOutQuad, "inOutQuad", quadraticCurve, EaseDirection::InOut},
    {Ease::OutInQuad, "outInQuad", quadraticCurve, EaseDirection::OutIn},
    {Ease::InBack, "inBack", backCurve, EaseDirection::In},
    {Ease::OutBack, "outBack", backCurve, EaseDirection::Out},
    {Ease::InOutBack, "inOutBack", backCurve, EaseDirection::InOut},
    {Ease::OutInBack, "outInBack", backCurve, EaseDirection::OutIn},
    {Ease::InBounce, "inBounce", bounceCurve, EaseDirection::In},
    {Ease::OutBounce, "outBounce", bounceCurve, EaseDirection::Out},
    {Ease::InOutBounce, "inOutBounce", bounceCurve, EaseDirection::InOut},
    {Ease::OutInBounce, "outInBounce", bounceCurve, EaseDirection::OutIn},
    {Ease::InElastic, "inElastic", elasticCurve, EaseDirection::In},
    {Ease::OutElastic, "outElastic", elasticCurve, EaseDirection::Out},
    {Ease::InOutElastic, "inOutElastic", elasticCurve, EaseDirection::InOut},
    {Ease::OutInElastic, "outInElastic", elasticCurve, EaseDirection::OutIn},
};
constexpr bool isInOrder() {
    for (std::size_t i = 0; i < std::size(easings); ++i)
        if (easings[i].ease != Ease(i)) return false;
    return std::size(easings) == std::size_t(Ease::OutInElastic) + 1;
}
static_assert(isInOrder(), "the table must have the same order as the enum Ease");

} // namespace

// Returns how far an animation has come when a part of its time has passed. `share` is this part, from 0 to 1. The result is 0 at
// the start value of the animation and 1 at its end value. The easing sets how the speed changes. For example, InQuad starts
// slowly, so half of the time gives only a quarter of the way.
double easedProgress(Ease ease, double share) {
    if (share <= 0) return 0;
    if (share >= 1) return 1;
    const EasingDefinition& rule = easings[std::size_t(ease)];
    if (!rule.easingCurve) return share; // Ease::Linear: the speed does not change

    // `in` is the curve of this easing. `out` is the same curve played backwards: if `in` starts slowly, `out` ends slowly.
    const auto in = rule.easingCurve;
    const auto out = [in](double s) { return 1 - in(1 - s); };

    // InOut and OutIn use one curve for the first half of the time and the other curve for the second half.
    switch (rule.direction) {
    case EaseDirection::In: return in(share);
    case EaseDirection::Out: return out(share);
    case EaseDirection::InOut: return share < 0.5 ? in(2 * share) / 2 : (out(2 * share - 1) + 1) / 2;
    case EaseDirection::OutIn: return share < 0.5 ? out(2 * share) / 2 : (in(2 * share - 1) + 1) / 2;
    }
    return share;
}

Ease easeNamed(std::string_view name) {
    for (const EasingDefinition& rule : easings)
        if (rule.name == name) return rule.ease;
    log::warn("No easing is named {}", name);
    return Ease::Linear;
}

} // namespace rt
