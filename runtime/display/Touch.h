#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Geometry.h"

namespace rt {

class DisplayObject;
class Sprite;

enum class TouchPhase { Hover, Began, Moved, Ended };

// One finger or the mouse. A touch keeps the object on which it began as its target, whatever it moves over.
struct Touch {
    static constexpr int mouse = 0; // fingers have ids from 1
    int id = mouse;
    TouchPhase phase = TouchPhase::Hover;
    Point global, previousGlobal; // stage pixels; previous: at the last event of this touch
    bool cancelled = false;       // ended by the system, or its target went, or it pinches: no tap
    Weak<DisplayObject> target;

    Point in(const DisplayObject& space) const;
    Point movementIn(const DisplayObject& space) const;
    bool isOn(const DisplayObject& object) const; // the point lies on the object or below it in the tree, by its hit test
};

// Bubbles from the target to the root, so a listener on the root sees every touch. `on(DisplayObject::TOUCH, this, &X::onTouch)`
// with `void onTouch(TouchEvent& event)`. A hover that leaves an object is told to it once with `left` set.
class TouchEvent : public Event {
public:
    explicit TouchEvent(Touch touch, bool left = false);
    Touch touch;
    bool left = false;
    bool began() const { return touch.phase == TouchPhase::Began; }
    bool moved() const { return touch.phase == TouchPhase::Moved; }
    bool ended() const { return touch.phase == TouchPhase::Ended; }
    bool hovers() const { return touch.phase == TouchPhase::Hover && !left; }
};

// Two fingers (or a step of a mouse's wheel) on one object.
class PinchEvent : public Event {
public:
    static constexpr const char* PINCH = "pinch"; // bubbles; listen on the object whose pinches count
    PinchEvent(Point centre, double factor, bool ended);
    Point centre;  // stage pixels
    double factor; // change of scale since the last notice
    bool ended;
};

} // namespace rt
