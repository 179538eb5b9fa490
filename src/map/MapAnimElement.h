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

// A decoration of the map, read from a child of its location's layout. Most members are read from the child's `data-` attributes
// of the same name; besides these, only the child's position is used. Glow-worms and lights are decorations too: their layouts
// name this class as their base class.
struct MapAnimElement {
    // Animates a property to `value` and back, endlessly.
    struct Swing {
        double seconds; // for one direction
        double value;
    };

    static std::optional<MapAnimElement> of(const rt::LayoutChild& child); // empty for a child of another class

    void dress(rt::Picture& picture) const; // applies everything except the position
    void animate(rt::Picture& picture, rt::Clock& clock) const;

    rt::Point position;
    std::string textureName, atlasName;
    rt::Blend blendMod = rt::Blend::Normal;
    double hAlign = 0, vAlign = 0; // the pivot, as fractions of the picture's size
    double startScaleX = 1, startScaleY = 1, startAlpha = 1;
    rt::Ease tweenTransitions = rt::Ease::Linear;
    std::optional<Swing> tweenAlpha, tweenScaleY;
    std::optional<Swing> tweenX, tweenY; // here `value` is an offset
    double tweenDelay = 0;               // seconds; applies to `tweenAlpha` only
};

} // namespace hollyfen
