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
T valueNamed(const NamedValue<T> (&table)[N], const rt::Value& given) {
    const std::string name = given.text();
    for (const auto& [known, value] : table)
        if (known == name) return value;
    if (given.exists()) Log::w("[MapAnimElement] unknown value:", name);
    return table[0].second;
}

} // namespace

std::optional<MapAnimElement> MapAnimElement::fromLayoutChild(const rt::LayoutChild& child) {
    if (child.classPath != className && child.baseClass != className) return std::nullopt;
    rt::Value attributes = rt::Value::record();
    for (const auto& [name, value] : child.attributes) attributes.set(name, value);
    const rt::Value& given = attributes;

    MapAnimElement element;
    element.position = {child.x, child.y};
    element.textureName = given["textureName"].text();
    element.atlasName = given["atlasName"].text(Root3dAsset::ATLAS_MAP);
    element.blendMod = valueNamed(blends, given["blendMod"]);
    element.hAlign = valueNamed(horizontalAligns, given["hAlign"]);
    element.vAlign = valueNamed(verticalAligns, given["vAlign"]);
    element.startScaleX = given["startScaleX"].number(1);
    element.startScaleY = given["startScaleY"].number(1);
    element.startAlpha = given["startAlpha"].number(1);
    if (!given["tween"].boolean()) return element;

    const auto swing = [&given](const char* flag, const char* seconds, const char* value) -> std::optional<Swing> {
        if (!given[flag].boolean()) return std::nullopt;
        return Swing{given[seconds].number(1), given[value].number()};
    };
    element.tweenTransitions = rt::easeNamed(given["tweenTransitions"].text("inOutQuad"));
    element.tweenAlpha = swing("tweenAlpha", "tweenTime", "tweenAlphaValue");
    element.tweenX = swing("tweenX", "tweenTimeX", "tweenX_Value");
    element.tweenY = swing("tweenY", "tweenTimeY", "tweenY_Value");
    element.tweenScaleY = swing("tweenScaleY", "tweenTimeScaleY", "tweenScaleY_Value");
    element.tweenDelay = given["tweenDelay"].number();
    return element;
}

void MapAnimElement::applyLook(rt::Picture& picture) const {
    const rt::Rect own = picture.localBounds();
    picture.setBlend(blendMod);
    picture.setPivot(own.width * hAlign, own.height * vAlign);
    picture.setScaleX(startScaleX);
    picture.setScaleY(startScaleY);
    picture.setAlpha(startAlpha);
}

void MapAnimElement::animate(rt::Picture& picture, rt::Clock& clock) const {
    const auto endless = [&](const Swing& swing) -> rt::Tween& {
        return clock.tween(&picture, swing.seconds, tweenTransitions).repeat(0).alternateDirection();
    };
    if (tweenAlpha) endless(*tweenAlpha).alphaTo(tweenAlpha->endValue).delay(tweenDelay);
    if (tweenX) endless(*tweenX).moveXTo(picture.x() + tweenX->endValue);
    if (tweenY) endless(*tweenY).moveYTo(picture.y() + tweenY->endValue);
    // The scale must not become negative, because the picture would then be upside down.
    if (tweenScaleY)
        endless(*tweenScaleY).scaleYTo(tweenScaleY->endValue).onUpdate([&picture] {
            picture.setScaleY(std::max(0.0, picture.scaleY()));
        });
}

} // namespace hollyfen
