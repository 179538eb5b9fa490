#include "runtime/anim/Easing.h"

#include "runtime/data/Log.h"

#include <cmath>
#include <iterator>
#include <numbers>

namespace rt {
namespace {

double quad(double s) { return s * s; }

double back(double s) {
    constexpr double overshoot = 1.70158; // with this value, the curve falls to -10 % before it rises to 100 %
    return s * s * ((overshoot + 1) * s - overshoot);
}

double outBounce(double s) {
    constexpr double strength = 7.5625, width = 2.75;
    if (s < 1 / width) return strength * s * s;
    if (s < 2 / width) return strength * (s - 1.5 / width) * (s - 1.5 / width) + 0.75;
    if (s < 2.5 / width) return strength * (s - 2.25 / width) * (s - 2.25 / width) + 0.9375;
    return strength * (s - 2.625 / width) * (s - 2.625 / width) + 0.984375;
}
double bounce(double s) { return 1 - outBounce(1 - s); }

double elastic(double s) {
    constexpr double period = 0.3;
    return -std::pow(2, 10 * (s - 1)) * std::sin((s - 1 - period / 4) * 2 * std::numbers::pi / period);
}

// Each kind of easing has one curve, which is used for "in". The variants "out", "in-out" and "out-in" are calculated from this
// curve.
using Curve = double (*)(double);
enum class Way { In, Out, InOut, OutIn };
struct Rule {
    Ease ease;
    std::string_view name;
    Curve curve;
    Way way;
};
constexpr Rule easings[] = {
    {Ease::Linear, "linear", nullptr, Way::In},
    {Ease::InQuad, "inQuad", quad, Way::In},
    {Ease::OutQuad, "outQuad", quad, Way::Out},
    {Ease::InOutQuad, "inOutQuad", quad, Way::InOut},
    {Ease::OutInQuad, "outInQuad", quad, Way::OutIn},
    {Ease::InBack, "inBack", back, Way::In},
    {Ease::OutBack, "outBack", back, Way::Out},
    {Ease::InOutBack, "inOutBack", back, Way::InOut},
    {Ease::OutInBack, "outInBack", back, Way::OutIn},
    {Ease::InBounce, "inBounce", bounce, Way::In},
    {Ease::OutBounce, "outBounce", bounce, Way::Out},
    {Ease::InOutBounce, "inOutBounce", bounce, Way::InOut},
    {Ease::OutInBounce, "outInBounce", bounce, Way::OutIn},
    {Ease::InElastic, "inElastic", elastic, Way::In},
    {Ease::OutElastic, "outElastic", elastic, Way::Out},
    {Ease::InOutElastic, "inOutElastic", elastic, Way::InOut},
    {Ease::OutInElastic, "outInElastic", elastic, Way::OutIn},
};
constexpr bool inOrder() {
    for (std::size_t i = 0; i < std::size(easings); ++i)
        if (easings[i].ease != Ease(i)) return false;
    return std::size(easings) == std::size_t(Ease::OutInElastic) + 1;
}
static_assert(inOrder(), "the table must have the same order as the enum Ease");

} // namespace

double eased(Ease ease, double share) {
    if (share <= 0) return 0;
    if (share >= 1) return 1;
    const Rule& rule = easings[std::size_t(ease)];
    if (!rule.curve) return share;
    const auto in = rule.curve;
    const auto out = [in](double s) { return 1 - in(1 - s); };
    switch (rule.way) {
    case Way::In: return in(share);
    case Way::Out: return out(share);
    case Way::InOut: return share < 0.5 ? in(2 * share) / 2 : (out(2 * share - 1) + 1) / 2;
    case Way::OutIn: return share < 0.5 ? out(2 * share) / 2 : (in(2 * share - 1) + 1) / 2;
    }
    return share;
}

Ease easeNamed(std::string_view name) {
    for (const Rule& rule : easings)
        if (rule.name == name) return rule.ease;
    log::warn("No easing is named {}", name);
    return Ease::Linear;
}

} // namespace rt
