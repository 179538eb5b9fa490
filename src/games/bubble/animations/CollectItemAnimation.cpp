/*
 * Flies an item along a curve to a target, then sends COMPLETE, disposes of the item and lets the
 * effect go. start() waits if asked, fly() moves the item into the flight layer and sets up the
 * tweens, and arrive() closes the flight from a separate clock call.
 */
#include "games/bubble/animations/CollectItemAnimation.h"

#include "anim/Clock.h"
#include "anim/Timers.h"
#include "games/bubble/BubbleField.h"
#include "games/bubble/animations/Effects.h"
#include "utils/PivotPoint.h"

namespace hollyfen {

namespace {
constexpr double shortestFlight = 0.2, secondsPerPixel = 0.001;
constexpr double grown = 1.2, arrived = 0.5; // of the scale at the start
} // namespace

CollectItemAnimation::CollectItemAnimation(std::shared_ptr<rt::DisplayObject> item, rt::Point target, rt::Sprite* flightLayer)
    : _item(std::move(item)), _flightLayer(flightLayer ? flightLayer : &BubbleField::getInstance()->layerTop()) {
    // Converted to the flight layer's coordinates, the same space the item's position is in during
    // the flight.
    _targetPoint = _flightLayer->toLocal(target);
}

void CollectItemAnimation::start(int delay, double speed) {
    if (delay > 0)
        rt::timers().after(delay, this, [this, speed] { fly(speed); });
    else
        fly(speed);
}

void CollectItemAnimation::fly(double speed) {
    PivotPoint::center(*_item);
    if (_item->parent() && _item->parent() != _flightLayer.get()) {
        // Worked out before the item changes its parent, so that it does not jump on the screen.
        const rt::Point place = _item->parent()->convert(_item->position(), *_flightLayer.get());
        _flightLayer->add(_item);
        _item->setPosition(place.x, place.y);
    }
    _item->setVisible(true);
    // For 500 pixels way is 0.5: at speed 1 the flight takes 0.7 seconds after a lead-in of 0.25.
    // A larger speed makes it slower.
    const double way = (_targetPoint - _item->position()).length() * secondsPerPixel;
    const double seconds = (shortestFlight + way) * speed, leadIn = way / 2;
    const double scale = _item->scaleX();
    rt::DisplayObject* const item = _item.get();
    // Eased across but not down: a curve.
    rt::clock().tween(item, seconds, rt::Ease::InQuad).x(_targetPoint.x).delay(leadIn);
    rt::clock().tween(item, seconds).y(_targetPoint.y).delay(leadIn);
    rt::clock().tween(item, seconds / 2, rt::Ease::OutQuad).scale(scale * grown).delay(leadIn).onComplete([item, seconds, scale] {
        rt::clock().tween(item, seconds / 2, rt::Ease::InQuad).scale(scale * arrived);
    });
    // Not the tween's own end: the level waits for what flies, also when the item was freed on its way.
    rt::clock().after(leadIn + seconds, this, [this] { arrive(); });
}

void CollectItemAnimation::arrive() {
    dispatch(COMPLETE);
    std::exchange(_item, nullptr)->dispose();
    releaseEffect(*this);
}

} // namespace hollyfen
