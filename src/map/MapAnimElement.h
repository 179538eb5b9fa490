#pragma once

#include "runtime/anim/Easing.h"
#include "runtime/display/Picture.h"

#include <optional>
#include <string>

namespace rt {
class Clock;
struct LayoutChild;
} // namespace rt

namespace hollyfen {

// A decoration of a map location: a picture and its animation. The layout
// "animation_in_location_N" contains the decorations of location N.
struct MapAnimElement {
    // An endless animation of one property from its start value to `endValue` and back.
    struct SwingAnimation {
        double seconds; // duration of the animation in one direction
        double endValue;
    };

    // Returns an empty value if the child is not a decoration. The child is a decoration if its class or its base class is
    // MapAnimElement.
    static std::optional<MapAnimElement> fromLayoutChild(const rt::LayoutChild& child);

    void applyLook(rt::Picture& picture) const; // sets the picture's blend mode, pivot, scale and alpha
    void animate(rt::Picture& picture, rt::Clock& clock) const;

    rt::Point position;
    // The members below are read from the `data-` attributes of the decoration in the layout.
    std::string textureName, atlasName;
    rt::Blend blendMod = rt::Blend::Normal;
    double hAlign = 0, vAlign = 0; // position of the pivot, as a fraction of the picture's width and height
    double startScaleX = 1, startScaleY = 1, startAlpha = 1;
    rt::Ease tweenTransitions = rt::Ease::Linear;
    std::optional<SwingAnimation> tweenAlpha, tweenScaleY;
    std::optional<SwingAnimation> tweenX, tweenY; // for these two animations, `endValue` is the distance from the start position
    double tweenDelay = 0;                        // delay of `tweenAlpha` in seconds; the other animations start immediately
};

} // namespace hollyfen
