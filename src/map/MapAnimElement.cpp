#include "map/MapAnimElement.h"

#include "assets/Root3dAsset.h"
#include "base/log/Log.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Value.h"
#include "runtime/layout/Layout.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr std::string_view className = "ui.clips::MapAnimElement";

template <class T>
using NamedValue = std::pair<std::string_view, T>;

// Each table lists the possible values of a layout attribute. The first entry is used if the attribute is missing or has an
// unknown value.
constexpr NamedValue<rt::Blend> blends[] = {{"normal", rt::Blend::Normal},     {"none", rt::Blend::None},
                                            {"add", rt::Blend::Add},           {"screen", rt::Blend::Screen},
                                            {"multiply", rt::Blend::Multiply}, {"erase", rt::Blend::Erase}};
constexpr NamedValue<double> horizontalAligns[] = {{"center", 0.5}, {"left", 0}, {"right", 1}};
constexpr NamedValue<double> verticalAligns[] = {{"center", 0.5}, {"top", 0}, {"bottom", 1}};

template <class T, std::size_t N>
T findValue(const NamedValue<T> (&table)[N], const rt::Value& attribute) {
    const std::string name = attribute.text();
    for (const auto& [knownName, value] : table)
        if (knownName == name) return value;
    if (attribute.exists()) Log::w("[MapAnimElement] unknown value:", name);
    return table[0].second;
}

} // namespace

// Reads a decoration of the map from a child of a layout. A decoration is a picture, for example a bird, and can be animated.
// Returns an empty value if the child is not a decoration.
std::optional<MapAnimElement> MapAnimElement::fromLayoutChild(const rt::LayoutChild& child) {
    if (child.classPath != className && child.baseClass != className) return std::nullopt;

    // Collect the child's attributes, so that they can be found by name.
    rt::Value attributes = rt::Value::record();
    for (const auto& [name, value] : child.attributes) attributes.set(name, value);

    // Read the position and the look of the picture. If an attribute is missing, number(1) returns 1.
    MapAnimElement element;
    element.position = {child.x, child.y};
    element.textureName = attributes["textureName"].text();
    element.atlasName = attributes["atlasName"].text(Root3dAsset::ATLAS_MAP);
    element.blendMod = findValue(blends, attributes["blendMod"]);
    element.hAlign = findValue(horizontalAligns, attributes["hAlign"]);
    element.vAlign = findValue(verticalAligns, attributes["vAlign"]);
    element.startScaleX = attributes["startScaleX"].number(1);
    element.startScaleY = attributes["startScaleY"].number(1);
    element.startAlpha = attributes["startAlpha"].number(1);

    // The other attributes are only for animated decorations.
    const bool isAnimated = attributes["tween"].boolean();
    if (!isAnimated) return element;

    // A swing is an endless animation of one property to an end value and back. This function reads the swing's duration and end
    // value. It returns an empty value if the attribute `flag` is not true.
    const auto readSwing = [&attributes](const char* flag, const char* seconds,
                                         const char* endValue) -> std::optional<SwingAnimation> {
        if (!attributes[flag].boolean()) return std::nullopt;
        return SwingAnimation{attributes[seconds].number(1), attributes[endValue].number()};
    };

    // Read the animations. A decoration can have several.
    element.tweenTransitions = rt::easeNamed(attributes["tweenTransitions"].text("inOutQuad"));
    element.tweenAlpha = readSwing("tweenAlpha", "tweenTime", "tweenAlphaValue");
    element.tweenX = readSwing("tweenX", "tweenTimeX", "tweenX_Value");
    element.tweenY = readSwing("tweenY", "tweenTimeY", "tweenY_Value");
    element.tweenScaleY = readSwing("tweenScaleY", "tweenTimeScaleY", "tweenScaleY_Value");
    element.tweenDelay = attributes["tweenDelay"].number(); // only for `tweenAlpha`
    return element;
}

void MapAnimElement::applyLook(rt::Picture& picture) const {
    const rt::Rect bounds = picture.localBounds();
    picture.setBlend(blendMod);
    picture.setPivot(bounds.width * hAlign, bounds.height * vAlign);
    picture.setScaleX(startScaleX);
    picture.setScaleY(startScaleY);
    picture.setAlpha(startAlpha);
}

// Starts the endless animations of a decoration on the map. Each animation changes one property of the picture, for example its x
// position, and then changes it back.
void MapAnimElement::animate(rt::Picture& picture, rt::Clock& clock) const {
    const auto startEndlessTween = [&](const SwingAnimation& swing) -> rt::Tween& {
        return clock.tween(&picture, swing.seconds, tweenTransitions).repeatForever().alternateDirection();
    };

    // Start the animations that this decoration has. For x and y, `endValue` is the distance from the start position. For alpha
    // and the scale, `endValue` is the final value. Only the animation of alpha can have a delay.
    if (tweenAlpha) startEndlessTween(*tweenAlpha).alphaTo(tweenAlpha->endValue).delay(tweenDelay);
    if (tweenX) startEndlessTween(*tweenX).moveXTo(picture.x() + tweenX->endValue);
    if (tweenY) startEndlessTween(*tweenY).moveYTo(picture.y() + tweenY->endValue);
    if (tweenScaleY) {
        // Some animation curves go a little beyond the end value. But the scale must not become negative, because the picture
        // would then be upside down.
        const auto removeNegativeScale = [&picture] { picture.setScaleY(std::max(0.0, picture.scaleY())); };
        startEndlessTween(*tweenScaleY).scaleYTo(tweenScaleY->endValue).onUpdate(removeNegativeScale);
    }
}

} // namespace hollyfen
