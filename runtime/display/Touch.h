#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Geometry.h"

namespace rt {

class DisplayObject;
class Sprite;

enum class TouchPhase { Hover, Began, Moved, Ended };

// One finger or the mouse. The target is the object on which the touch began, even if the finger moves to another object.
struct Touch {
    static constexpr int mouseId = 0; // the ids of fingers start at 1
    int id = mouseId;
    TouchPhase phase = TouchPhase::Hover;
    Point globalPosition, previousGlobalPosition; // now and at the touch's previous event, in stage pixels
    // True if the touch does not count as a tap: the system ended the touch, its target left the stage, or the touch is part of a
    // pinch.
    bool cancelled = false;
    Weak<DisplayObject> target;

    Point positionIn(const DisplayObject& space) const;
    Point movementIn(const DisplayObject& space) const;
    bool isOn(const DisplayObject& object) const; // true if the touch hits the object or one of its descendants
};

// Sent whenever a touch begins, moves or ends, or the mouse pointer hovers over an object. The event bubbles from the target to
// the root.
class TouchEvent : public Event {
public:
    explicit TouchEvent(Touch touch);
    static TouchEvent pointerExit(Touch touch); // does not bubble
    Touch touch;
    bool pointerExited = false; // true: the mouse pointer does not hover over the object any more
    bool began() const { return touch.phase == TouchPhase::Began; }
    bool moved() const { return touch.phase == TouchPhase::Moved; }
    bool ended() const { return touch.phase == TouchPhase::Ended; }
    bool pointerHovers() const { return touch.phase == TouchPhase::Hover && !pointerExited; }
};

// Sent when two fingers on an object move apart or together, or when the mouse wheel is turned while the pointer is over the
// object.
class PinchEvent : public Event {
public:
    // A pinch is first sent to the innermost object that is under both fingers and listens for this event. Then the event
    // bubbles.
    static constexpr const char* PINCH = "pinch";
    PinchEvent(Point centre, double scaleFactor);
    Point centre;       // stage pixels
    double scaleFactor; // change of scale since the last event; above 1 if the fingers move apart
    bool ended = false; // true for the last event of a pinch
};

} // namespace rt
