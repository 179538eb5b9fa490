#include "runtime/display/Stage.h"

#include "runtime/gpu/Renderer.h"

#include <algorithm>
#include <cmath>

namespace rt {
namespace {

// When the distance between two fingers has changed by this fraction, their touches no longer count as taps.
constexpr double pinchThreshold = 0.03;

void sendPointerExited(const std::vector<Weak<DisplayObject>>& road, const Touch& now) {
    const DisplayObject& target = *now.target.get();
    for (const Weak<DisplayObject>& node : road) {
        if (!node || target.isInside(*node.get())) continue;
        TouchEvent event(now, true);
        node->dispatch(event);
    }
}

} // namespace

Stage::Stage() { isStage_ = addedToStageSent_ = true; }

void Stage::onCreated() {
    content_ = add(make<Sprite>());
    overlay_ = add(make<Sprite>());
}

Stage& stage() {
    static const std::shared_ptr<Stage> only = make<Stage>();
    return *only;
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
    for (std::size_t i = 0; i < fingers_.size(); ++i) retargetTouch(fingers_[i].touch.id);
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
    removeChildren(true);
    removeAllListeners();
    releasePendingObjects();
    backgroundColor_ = 0;
    setTouchable(true);
    setVisible(true);
    onCreated();
}

Stage::TouchPath Stage::pathFrom(DisplayObject* target) {
    TouchPath road;
    for (DisplayObject* node = target; node; node = node->parent()) road.emplace_back(node);
    return road;
}

DisplayObject& Stage::objectAt(Point at) {
    DisplayObject* hit = hitTest(at);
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

void Stage::touch(int id, TouchPhase phase, Point at) {
    if (phase == TouchPhase::Hover) return hover(at);
    if (phase == TouchPhase::Began) {
        // End an earlier touch with this id if the system has not reported its end.
        if (Finger* lost = findFinger(id)) touch(id, TouchPhase::Ended, lost->touch.globalPosition);
        // When a finger touches the screen, the system may also report that the mouse pointer hovers over an object. Tell this
        // object that the pointer has left it.
        if (id != Touch::mouseId)
            sendPointerExited(std::exchange(hoveredPath_, {}), {Touch::mouseId, TouchPhase::Hover, at, at, false, this});
        DisplayObject& target = objectAt(at);
        const Touch began{id, phase, at, at, false, &target};
        fingers_.emplace_back(began, pathFrom(&target));
        startPinch();
        return sendTouch(began);
    }
    retargetTouch(id);
    Finger* moving = findFinger(id);
    if (!moving) return;
    moving->touch.phase = phase;
    moving->touch.previousGlobalPosition = std::exchange(moving->touch.globalPosition, at);
    const Touch told = moving->touch; // copy the touch, because an event handler may change the list of fingers
    updatePinch(id, phase == TouchPhase::Ended);
    if (phase == TouchPhase::Ended) std::erase_if(fingers_, [id](const Finger& finger) { return finger.touch.id == id; });
    sendTouch(told);
}

void Stage::retargetTouch(int id) {
    Finger* const moving = findFinger(id);
    if (!moving || (moving->touch.target && moving->touch.target->isOnStage())) return;
    const auto there =
        std::ranges::find_if(moving->path, [](const Weak<DisplayObject>& node) { return node && node->isOnStage(); });
    Touch end = moving->touch;
    end.phase = TouchPhase::Ended;
    end.cancelled = true;
    const TouchPath lost(moving->path.begin(), there);
    moving->path.erase(moving->path.begin(), there);
    moving->touch.target = moving->path.empty() ? Weak<DisplayObject>(this) : moving->path.front();
    moving->touch.cancelled = true;
    for (const Weak<DisplayObject>& node : lost) {
        if (!node) continue;
        TouchEvent event(end);
        event.bubbles = false; // otherwise, a parent that has also left the stage would receive the event twice
        node->dispatch(event);
    }
}

void Stage::cancelTouches() {
    updatePinch(fingerPinch_.firstFingerId, true);
    for (Finger& finger : std::exchange(fingers_, {})) {
        finger.touch.phase = TouchPhase::Ended;
        finger.touch.cancelled = true;
        sendTouch(finger.touch);
    }
    fingerPinch_ = {};
}

void Stage::hover(Point at) {
    const Point before = hoveredPath_.empty() ? at : hoverPosition_;
    DisplayObject& target = objectAt(at);
    const Touch now{Touch::mouseId, TouchPhase::Hover, at, before, false, &target};
    hoverPosition_ = at;
    sendPointerExited(std::exchange(hoveredPath_, pathFrom(&target)), now);
    sendTouch(now);
}

void Stage::startPinch() {
    if (fingers_.size() != 2) return;
    const Finger &first = fingers_[0], &second = fingers_[1];
    for (const Weak<DisplayObject>& node : first.path) {
        if (!node || !node->hasListener(PinchEvent::PINCH) || !second.touch.target->isInside(*node.get())) continue;
        const double distance = std::max((first.touch.globalPosition - second.touch.globalPosition).length(), 1.0);
        fingerPinch_ = {node, first.touch.id, second.touch.id, distance, distance};
        return;
    }
}

void Stage::updatePinch(int id, bool ended) {
    if (!fingerPinch_.target || (id != fingerPinch_.firstFingerId && id != fingerPinch_.secondFingerId)) return;
    Finger *first = findFinger(fingerPinch_.firstFingerId), *second = findFinger(fingerPinch_.secondFingerId);
    if (!first || !second) return;
    const Point a = first->touch.globalPosition, b = second->touch.globalPosition;
    const double distance = std::max((a - b).length(), 1.0), before = std::exchange(fingerPinch_.distance, distance);
    if (std::abs(distance / fingerPinch_.startDistance - 1) > pinchThreshold)
        first->touch.cancelled = second->touch.cancelled = true;
    const Weak<DisplayObject> target = fingerPinch_.target;
    ended = ended || !target->isOnStage();
    if (ended) fingerPinch_ = {};
    if (!ended && distance == before) return;
    PinchEvent event((a + b) * 0.5, distance / before, ended);
    target->dispatch(event);
}

void Stage::simulatePinch(Point centre, double factor) {
    const DisplayPtr target = objectAt(centre).sharedPointer();
    target->dispatch(PinchEvent(centre, factor, false));
    target->dispatch(PinchEvent(centre, 1, true));
}

} // namespace rt
