#include "level/animations/CollectItemAnimation.h"

#include "base/PivotPoint.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"

namespace hollyfen {

namespace {
constexpr double minFlightSeconds = 0.2, secondsPerPixel = 0.001;
// Scales of the item in the middle and at the end of its flight, relative to its scale at the start.
constexpr double midFlightScale = 1.2, arrivalScale = 0.5;
} // namespace

CollectItemAnimation::CollectItemAnimation(std::shared_ptr<rt::DisplayObject> item, rt::Point target, rt::Sprite* flightLayer)
    : item_(std::move(item)), flightLayer_(flightLayer ? flightLayer : &BubbleField::getInstance()->layerTop()) {
    targetPoint_ = flightLayer_->toLocal(target);
}

void CollectItemAnimation::start(int delay, double durationFactor) {
    if (delay > 0)
        rt::timers().afterMilliseconds(delay, this, [this, durationFactor] { fly(durationFactor); });
    else
        fly(durationFactor);
}

// Called when an item was collected. Lets the item fly to its target on the screen, usually a counter. `durationFactor`: with 2,
// the item flies half as fast.
void CollectItemAnimation::fly(double durationFactor) {
    // Move the item to the layer in which it flies, in front of the field. Convert its position, so that it stays at the same
    // place on the screen.
    PivotPoint::center(*item_); // the item grows and shrinks around its middle
    if (item_->parent() && item_->parent() != flightLayer_.get()) {
        const rt::Point place = item_->parent()->localToOther(item_->position(), *flightLayer_.get());
        flightLayer_->add(item_);
        item_->setPosition(place.x, place.y);
    }
    item_->setVisible(true);

    // Calculate the times. An item that is farther away starts later and flies longer.
    const double secondsForDistance = (targetPoint_ - item_->position()).length() * secondsPerPixel;
    const double startDelay = secondsForDistance / 2;
    const double seconds = (minFlightSeconds + secondsForDistance) * durationFactor;

    // Let the item fly in a curve: only its horizontal movement accelerates.
    const double scale = item_->scaleX();
    rt::DisplayObject* const item = item_.get();
    rt::clock().tween(item, seconds, rt::Ease::InQuad).moveXTo(targetPoint_.x).delay(startDelay);
    rt::clock().tween(item, seconds).moveYTo(targetPoint_.y).delay(startDelay);

    // At the same time, let the item grow during the first half of the flight, and shrink during the second half.
    rt::clock()
        .tween(item, seconds / 2, rt::Ease::OutQuad)
        .scaleTo(scale * midFlightScale)
        .delay(startDelay)
        .onComplete(
            [item, seconds, scale] { rt::clock().tween(item, seconds / 2, rt::Ease::InQuad).scaleTo(scale * arrivalScale); });

    // At the end, arrive() removes the item. Use a separate timer for this call. An animation of the item would end without the
    // call if the item disappeared, and the level would wait forever.
    rt::clock().afterSeconds(startDelay + seconds, this, [this] { arrive(); });
}

void CollectItemAnimation::arrive() {
    reportCompletion();
    std::exchange(item_, nullptr)->dispose();
    shutDown();
}

} // namespace hollyfen
