#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Geometry.h"

namespace rt {

class DisplayObject;
class Sprite;

enum class TouchPhase { Hover, Began, Moved, Ended };

// One finger or the mouse. Moving the finger to another object does not change the target.
struct Touch {
    static constexpr int mouse = 0; // the id of the mouse; the ids of fingers start at 1
    int id = mouse;
    TouchPhase phase = TouchPhase::Hover;
    Point global, previousGlobal; // the current position, and the position at the touch's previous event, in stage pixels
    // true if the touch does not count as a tap, for example in a pinch
    bool cancelled = false;
    Weak<DisplayObject> target;

    Point in(const DisplayObject& space) const;
    Point movementIn(const DisplayObject& space) const;
    bool isOn(const DisplayObject& object) const; // true if the touch hits the object or one of its descendants
};

// Sent when a touch begins, moves or ends, or the mouse hovers over an object. Bubbles to the root.
class TouchEvent : public Event {
public:
    explicit TouchEvent(Touch touch, bool left = false);
    Touch touch;
    bool left = false; // true: the mouse pointer has left the object
    bool began() const { return touch.phase == TouchPhase::Began; }
    bool moved() const { return touch.phase == TouchPhase::Moved; }
    bool ended() const { return touch.phase == TouchPhase::Ended; }
    bool hovers() const { return touch.phase == TouchPhase::Hover && !left; }
};

// Sent when two fingers on an object move apart or together, or for the mouse wheel.
class PinchEvent : public Event {
public:
    // First sent to the innermost listening object under both fingers. Then the event bubbles.
    static constexpr const char* PINCH = "pinch";
    PinchEvent(Point centre, double factor, bool ended);
    Point centre;  // stage pixels
    double factor; // change of scale since the last event; above 1 if the fingers move apart
    bool ended;
};

} // namespace rt
