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

Stage::Stage() { isStage_ = knowsItIsOnStage_ = true; }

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

void Stage::sendFrameEvents() {
    // Since the last step, touched objects may have left the stage. Use an index, because event handlers may change the list.
    for (std::size_t i = 0; i < fingers_.size(); ++i) retargetTouch(fingers_[i].touch.id);
    // Collect the listeners first, because event handlers may also change the tree.
    std::vector<DisplayPtr> nodes;
    collectSubtree(nodes);
    std::erase_if(nodes, [](const DisplayPtr& node) { return !node->hasListener(FRAME); });
    for (const DisplayPtr& node : nodes)
        if (!node->isDisposed() && node->isOnStage()) node->dispatch(FRAME);
}

void Stage::clear() {
    fingers_.clear();
    hoveredPath_.clear();
    fingerPinch_ = {};
    disposeChildren();
    removeAllListeners();
    releasePendingObjects();
    backgroundColor_ = 0;
    setTouchable(true);
    setVisible(true);
    onCreated(); // adds the empty layers for the next game
}

Stage::TouchPath Stage::pathFrom(DisplayObject& target) {
    TouchPath path;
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

void Stage::touch(int id, TouchPhase phase, Point position) {
    if (phase == TouchPhase::Hover) return hover(position);
    if (phase == TouchPhase::Began) return beginTouch(id, position);
    retargetTouch(id); // the touched object may have left the stage
    Finger* const finger = findFinger(id);
    if (!finger) return;
    finger->touch.phase = phase;
    finger->touch.previousGlobalPosition = finger->touch.globalPosition;
    finger->touch.globalPosition = position;
    const Touch touch = finger->touch; // a copy, because an event handler may change the list of fingers
    updatePinch(id, phase);
    if (phase == TouchPhase::Ended) std::erase_if(fingers_, [id](const Finger& other) { return other.touch.id == id; });
    sendTouch(touch);
}

void Stage::beginTouch(int id, Point position) {
    // End an earlier touch with this id if the system has not reported its end.
    if (Finger* oldFinger = findFinger(id)) touch(id, TouchPhase::Ended, oldFinger->touch.globalPosition);
    // When a finger touches the screen, the system may also report that the mouse pointer hovers over an object. Tell this object
    // that the pointer has left it.
    if (id != Touch::mouseId)
        sendPointerExits(std::exchange(hoveredPath_, {}),
                         {.globalPosition = position, .previousGlobalPosition = position, .target = this});
    DisplayObject& target = objectAt(position);
    const Touch touch{
        .id = id, .phase = TouchPhase::Began, .globalPosition = position, .previousGlobalPosition = position, .target = &target};
    fingers_.push_back({touch, pathFrom(target)});
    startPinch();
    sendTouch(touch);
}

// If the touched object has left the stage, ends the touch for this object and for all ancestors that have left the stage too.
// The touch then continues with the nearest ancestor that is still on the stage, but no longer counts as a tap.
void Stage::retargetTouch(int id) {
    Finger* const finger = findFinger(id);
    if (!finger || (finger->touch.target && finger->touch.target->isOnStage())) return;
    finger->touch.cancelled = true;   // not a tap
    Touch endedTouch = finger->touch; // for the objects that have left the stage
    endedTouch.phase = TouchPhase::Ended;

    // Continue the touch with the first object in the path that is still on the stage.
    const auto firstOnStage =
        std::ranges::find_if(finger->path, [](const Weak<DisplayObject>& node) { return node && node->isOnStage(); });
    const TouchPath removedObjects(finger->path.begin(), firstOnStage);
    finger->path.erase(finger->path.begin(), firstOnStage);
    finger->touch.target = finger->path.empty() ? Weak<DisplayObject>(this) : finger->path.front();

    // Send the events last, because their handlers may change the list of fingers.
    for (const Weak<DisplayObject>& node : removedObjects) {
        if (!node) continue;
        TouchEvent event(endedTouch);
        event.bubbles = false; // otherwise, a parent that has also left the stage would receive the event twice
        node->dispatch(event);
    }
}

void Stage::cancelTouches() {
    updatePinch(fingerPinch_.firstFingerId, TouchPhase::Ended); // a pinch ends as soon as one of its two fingers is lifted
    for (Finger& finger : std::exchange(fingers_, {})) {
        finger.touch.phase = TouchPhase::Ended;
        finger.touch.cancelled = true;
        sendTouch(finger.touch);
    }
    fingerPinch_ = {};
}

void Stage::hover(Point position) {
    DisplayObject& target = objectAt(position);
    const TouchPath oldPath = std::exchange(hoveredPath_, pathFrom(target)); // the objects that were under the pointer
    const Point oldPosition = std::exchange(hoverPosition_, position);
    const bool wasHovering = !oldPath.empty();
    // The game receives the movement of the mouse pointer as a touch with the phase Hover.
    const Touch hoverTouch{.phase = TouchPhase::Hover,
                           .globalPosition = position,
                           .previousGlobalPosition = wasHovering ? oldPosition : position,
                           .target = &target};
    sendPointerExits(oldPath, hoverTouch); // to the objects that the pointer has left
    sendTouch(hoverTouch);                 // to the object under the pointer
}

// Starts a pinch if the second finger has touched the screen, and if an object under both fingers listens to pinches.
void Stage::startPinch() {
    if (fingers_.size() != 2) return;
    const Finger &first = fingers_[0], &second = fingers_[1];
    for (const Weak<DisplayObject>& node : first.path) {
        if (!node || !node->hasListener(PinchEvent::PINCH) || !second.touch.target->isInside(*node.get())) continue;
        const double distance = std::max((first.touch.globalPosition - second.touch.globalPosition).length(), 1.0);
        fingerPinch_ = {.target = node,
                        .firstFingerId = first.touch.id,
                        .secondFingerId = second.touch.id,
                        .startDistance = distance,
                        .distance = distance};
        return;
    }
}

void Stage::updatePinch(int changedFingerId, TouchPhase phase) {
    const bool belongsToPinch = changedFingerId == fingerPinch_.firstFingerId || changedFingerId == fingerPinch_.secondFingerId;
    if (!fingerPinch_.target || !belongsToPinch) return;
    Finger *first = findFinger(fingerPinch_.firstFingerId), *second = findFinger(fingerPinch_.secondFingerId);
    if (!first || !second) return;
    const Point a = first->touch.globalPosition, b = second->touch.globalPosition;
    const double oldDistance = fingerPinch_.distance, distance = std::max((a - b).length(), 1.0);
    fingerPinch_.distance = distance;
    if (std::abs(distance / fingerPinch_.startDistance - 1) > pinchThreshold)
        first->touch.cancelled = second->touch.cancelled = true; // the two touches no longer count as taps
    const Weak<DisplayObject> target = fingerPinch_.target;
    const bool hasEnded = phase == TouchPhase::Ended || !target->isOnStage();
    const bool hasChanged = distance != oldDistance;
    if (!hasEnded && !hasChanged) return;

    // Tell the target how the distance has changed, or that the pinch has ended.
    PinchEvent event((a + b) * 0.5, distance / oldDistance);
    event.ended = hasEnded;
    if (hasEnded) fingerPinch_ = {};
    target->dispatch(event);
}

void Stage::simulatePinch(Point centre, double factor) {
    const DisplayPtr target = objectAt(centre).sharedPointer();
    target->dispatch(PinchEvent(centre, factor));
    PinchEvent end(centre, 1);
    end.ended = true;
    target->dispatch(end);
}

} // namespace rt
