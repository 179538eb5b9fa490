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

// A decoration of the map as the layout of its location describes it, in `data-` attributes of the same names. Of the child
// itself only the place counts. Glow-worms and lights are decorations too: they name this class as their base.
struct MapAnimElement {
    // Goes to its value and back, for ever.
    struct Swing {
        double seconds; // one way
        double value;
    };

    static std::optional<MapAnimElement> of(const rt::LayoutChild& child); // none for a child of another class

    void dress(rt::Picture& picture) const; // all but its place
    void animate(rt::Picture& picture, rt::Clock& clock) const;

    rt::Point position;
    std::string textureName, atlasName;
    rt::Blend blendMod = rt::Blend::Normal;
    double hAlign = 0, vAlign = 0; // the pivot, in shares of the picture's size
    double startScaleX = 1, startScaleY = 1, startAlpha = 1;
    rt::Ease tweenTransitions = rt::Ease::Linear;
    std::optional<Swing> tweenAlpha, tweenScaleY;
    std::optional<Swing> tweenX, tweenY; // their values are offsets
    double tweenDelay = 0;               // of the fade alone
};

} // namespace hollyfen
