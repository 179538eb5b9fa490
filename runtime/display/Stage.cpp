#include "runtime/display/Stage.h"

#include "runtime/gpu/Renderer.h"

#include <algorithm>
#include <cmath>

namespace rt {
namespace {

// When the distance between two fingers has changed by this fraction, their touches no longer count as taps.
constexpr double pinchThreshold = 0.03;

// Tells the objects in `oldPath` that the mouse pointer does not hover over them any more, unless it still does.
void sendPointerExits(const std::vector<Weak<DisplayObject>>& oldPath, const Touch& hover) {
    const DisplayObject& newTarget = *hover.target.get();
    for (const Weak<DisplayObject>& node : oldPath) {
        const bool isStillHovered = node && newTarget.isInside(*node.get());
        if (node && !isStillHovered) node->dispatch(TouchEvent::pointerExit(hover));
    }
}

} // namespace

Stage::Stage() { isStage_ = wasAddedToStage_ = true; }

void Stage::onCreated() {
    content_ = add(make<Sprite>());
    overlay_ = add(make<Sprite>());
}

Stage& stage() {
    static const std::shared_ptr<Stage> instance = make<Stage>();
    return *instance;
}

Bitmap Stage::snapshot(const DisplayObject* of) {
    if (of) return paintBitmap(*of, of->matrixToRoot(), std::max(width_, 1), std::max(height_, 1));
    renderer().draw(*this);
    return renderer().readPixels();
}

void Stage::resize(int width, int height) {
    if (width == width_ && height == height_) return;
    width_ = width;
    height_ = height;
    dispatch(RESIZE);
}

// Called 60 times per second, unless the game is paused. Sends the event FRAME to all objects on the stage that listen to it.
void Stage::sendFrameEvents() {
    // If a touched object has left the stage, its touch continues with the nearest ancestor on the stage. So a list keeps
    // scrolling when the touched row is removed. Use an index, because listeners may change the list of fingers.
    for (std::size_t i = 0; i < fingers_.size(); ++i) replaceRemovedTarget(fingers_[i].touch.id);

    // Make a list of all objects that listen to FRAME. Do this before the first listener runs, because listeners may add and
    // remove objects.
    std::vector<DisplayObjectPtr> nodes;
    collectSubtree(nodes);
    std::erase_if(nodes, [](const DisplayObjectPtr& node) { return !node->hasListener(FRAME); });

    // Send the event, but not to objects that an earlier listener has removed.
    for (const DisplayObjectPtr& node : nodes)
        if (!node->isDisposed() && node->isOnStage()) node->dispatch(FRAME);
}

// Called when the game ends. Removes all objects for good, and makes the stage as it was at the start. Tests then start the game
// again in the same process.
void Stage::clear() {
    // Forget the touches.
    fingers_.clear();
    hoveredObjects_.clear();
    currentPinch_ = {};

    // Remove all objects and listeners.
    disposeChildren();
    removeAllListeners();
    freeUnusedObjects(); // frees the memory of the removed objects now, not at the end of the game step

    // Restore the settings of a new stage.
    backgroundColor_ = 0;
    setTouchable(true);
    setVisible(true);
    onCreated(); // adds the empty layers for the next game
}

Stage::ObjectAndAncestors Stage::objectAndAncestors(DisplayObject& target) {
    ObjectAndAncestors path;
    for (DisplayObject* node = &target; node; node = node->parent()) path.emplace_back(node);
    return path;
}

DisplayObject& Stage::objectAt(Point position) {
    DisplayObject* hit = hitTest(position);
    return hit ? *hit : *this; // a touch that hits no object goes to the stage
}

Stage::Finger* Stage::findFinger(int id) {
    const auto found = std::ranges::find(fingers_, id, [](const Finger& finger) { return finger.touch.id; });
    return found == fingers_.end() ? nullptr : &*found;
}

void Stage::sendTouch(const Touch& touch) {
    TouchEvent event(touch);
    if (DisplayObject* target = touch.target.get()) target->dispatch(event);
}

// Called when a finger or the mouse has touched the screen, has moved or was lifted. Tells the touched object about it. `id` is
// the number of the finger; 0 is the mouse.
void Stage::touch(int id, TouchPhase phase, Point position) {
    if (phase == TouchPhase::Hover) return hover(position); // the mouse has moved without a pressed button
    if (phase == TouchPhase::Began) return beginTouch(id, position);

    // If the touched object has left the stage, the touch continues with its nearest ancestor on the stage.
    replaceRemovedTarget(id);
    Finger* const finger = findFinger(id);
    if (!finger) return;

    // Store the new position.
    finger->touch.phase = phase;
    finger->touch.previousGlobalPosition = finger->touch.globalPosition;
    finger->touch.globalPosition = position;
    const Touch touch = finger->touch; // a copy, because listeners may change the list of fingers

    // Tell an object that is zoomed with two fingers. This needs both fingers, so forget a lifted finger only after that.
    updatePinch(id, phase);
    if (phase == TouchPhase::Ended) std::erase_if(fingers_, [id](const Finger& other) { return other.touch.id == id; });

    // Tell the touched object.
    sendTouch(touch);
}

// Called when a finger touches the screen, or when the mouse button is pressed. Tells the object at this position about it.
void Stage::beginTouch(int id, Point position) {
    // End an earlier touch with this id if the system has not reported its end.
    if (Finger* oldFinger = findFinger(id)) touch(id, TouchPhase::Ended, oldFinger->touch.globalPosition);

    // When a finger touches the screen, the system may also report that the mouse pointer hovers over an object. Tell this object
    // that the pointer has left it.
    if (id != Touch::mouseId)
        sendPointerExits(std::exchange(hoveredObjects_, {}),
                         {.globalPosition = position, .previousGlobalPosition = position, .target = this});

    // Remember the touched object and all its ancestors. This object also receives the later events of the touch, even if the
    // finger moves away from it.
    DisplayObject& target = objectAt(position);
    const Touch touch{
        .id = id, .phase = TouchPhase::Began, .globalPosition = position, .previousGlobalPosition = position, .target = &target};
    fingers_.push_back({touch, objectAndAncestors(target)});

    startPinch(); // if this is the second finger
    sendTouch(touch);
}

// Called in each game step, and before a touch moves or ends. Does nothing if the touched object is still on the stage.
// Otherwise, the touch continues with the nearest ancestor that is still there. For example, a list keeps scrolling when the
// touched row is removed. The touch no longer counts as a tap.
void Stage::replaceRemovedTarget(int touchId) {
    Finger* const finger = findFinger(touchId);
    if (!finger || (finger->touch.target && finger->touch.target->isOnStage())) return;

    // `finger->touchedObjects` contains the touched object, then its parent, and so on up to the stage. Split this list at the
    // first object that is still on the stage. The objects before it were removed.
    const auto firstOnStage =
        std::ranges::find_if(finger->touchedObjects, [](const Weak<DisplayObject>& node) { return node && node->isOnStage(); });
    const ObjectAndAncestors removedObjects(finger->touchedObjects.begin(), firstOnStage);
    finger->touchedObjects.erase(finger->touchedObjects.begin(), firstOnStage);

    finger->touch.cancelled = true; // from now on, the touch no longer counts as a tap

    // For the removed objects, the touch ends now.
    Touch endedTouch = finger->touch;
    endedTouch.phase = TouchPhase::Ended;

    // Continue the touch with the first remaining object. If there is none, continue with the stage itself.
    finger->touch.target = finger->touchedObjects.empty() ? Weak<DisplayObject>(this) : finger->touchedObjects.front();

    // Tell the removed objects that the touch has ended. Do this last, because their listeners may change the list of fingers.
    for (const Weak<DisplayObject>& node : removedObjects) {
        if (!node) continue;
        TouchEvent event(endedTouch);
        event.bubbles = false; // each removed object receives its own event
        node->dispatch(event);
    }
}

// Called when the game loses the focus or goes to the background. Ends all touches. None of them counts as a tap.
void Stage::cancelTouches() {
    // End the pinch first, because this needs both fingers. A pinch ends as soon as one of its fingers is lifted.
    updatePinch(currentPinch_.firstFingerId, TouchPhase::Ended);

    // Tell all touched objects that their touch has ended.
    for (Finger& finger : std::exchange(fingers_, {})) {
        finger.touch.phase = TouchPhase::Ended;
        finger.touch.cancelled = true;
        sendTouch(finger.touch);
    }
    currentPinch_ = {};
}

// Called when the mouse has moved without a pressed button. Tells the objects that the pointer has left, and the object that is
// now under the pointer.
void Stage::hover(Point position) {
    // Find the object under the pointer. `hoveredObjects_` is a list of this object and all its ancestors. std::exchange() stores
    // the new list and returns the old list. Do the same with the position.
    DisplayObject& target = objectAt(position);
    const ObjectAndAncestors oldPath = std::exchange(hoveredObjects_, objectAndAncestors(target));
    const Point oldPosition = std::exchange(hoverPosition_, position);
    const bool wasHovering = !oldPath.empty();

    // The game receives each movement of the pointer as a touch with the phase Hover, although no button is pressed.
    const Touch hoverTouch{.phase = TouchPhase::Hover,
                           .globalPosition = position,
                           .previousGlobalPosition = wasHovering ? oldPosition : position,
                           .target = &target};

    sendPointerExits(oldPath, hoverTouch); // to the objects in the old list that are not under the pointer any more
    sendTouch(hoverTouch);                 // to the object under the pointer
}

// Called when a finger has touched the screen. If this is the second finger, the player may want to zoom with a pinch: two
// fingers that move apart or together. Starts the pinch if an object under both fingers listens to pinches.
void Stage::startPinch() {
    if (fingers_.size() != 2) return;

    // Find the innermost object that is under both fingers and listens to pinches. `first.touchedObjects` contains the object
    // under the first finger, then its parent, and so on.
    const Finger &first = fingers_[0], &second = fingers_[1];
    for (const Weak<DisplayObject>& node : first.touchedObjects) {
        if (!node || !node->hasListener(PinchEvent::PINCH) || !second.touch.target->isInside(*node.get())) continue;

        // Remember the distance between the fingers, to find out later how much it has changed.
        const double distance = std::max((first.touch.globalPosition - second.touch.globalPosition).length(), 1.0);
        currentPinch_ = {.target = node,
                         .firstFingerId = first.touch.id,
                         .secondFingerId = second.touch.id,
                         .startDistance = distance,
                         .distance = distance};
        return;
    }
}

// In a pinch, two fingers on the same object move apart or together, for example to zoom the map. Called when a finger has moved
// or was lifted. If this finger belongs to a pinch, tells the object how the distance between the fingers has changed.
void Stage::updatePinch(int changedFingerId, TouchPhase phase) {
    const Pinch pinch = currentPinch_; // how it was before this change
    const bool belongsToPinch = changedFingerId == pinch.firstFingerId || changedFingerId == pinch.secondFingerId;
    if (!pinch.target || !belongsToPinch) return;

    // Get both fingers. A lifted finger is still in the list at this moment.
    Finger *first = findFinger(pinch.firstFingerId), *second = findFinger(pinch.secondFingerId);
    if (!first || !second) return;

    // Measure the new distance between the fingers. The pinch ends when a finger is lifted, or when the object has left the
    // stage.
    const Point a = first->touch.globalPosition, b = second->touch.globalPosition;
    const double distance = std::max((a - b).length(), 1.0);
    const bool hasEnded = phase == TouchPhase::Ended || !pinch.target->isOnStage();
    if (distance == pinch.distance && !hasEnded) return; // nothing has changed

    // If the distance has clearly changed since the start, the two touches no longer count as taps.
    if (std::abs(distance / pinch.startDistance - 1) > pinchThreshold) first->touch.cancelled = second->touch.cancelled = true;

    // Remember the new distance, or forget the pinch.
    currentPinch_.distance = distance;
    if (hasEnded) currentPinch_ = {};

    // Tell the object the point between the fingers, and the change since the last event. For example, 1.1 means that the
    // distance has grown by 10 %.
    PinchEvent event((a + b) * 0.5, distance / pinch.distance);
    event.ended = hasEnded;
    pinch.target->dispatch(event);
}

void Stage::simulatePinch(Point centre, double factor) {
    const DisplayObjectPtr target = objectAt(centre).sharedPointer();
    target->dispatch(PinchEvent(centre, factor));
    PinchEvent end(centre, 1);
    end.ended = true;
    target->dispatch(end);
}

} // namespace rt
