#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Lets an item fly to a point on the screen, usually to the counter of a target. Then sends COMPLETE and disposes the item.
class CollectItemAnimation : public Effect {
public:
    // `item`: must be on the stage. `target`: position in stage pixels. `flightLayer`: the layer in which the item flies; null:
    // the top layer of the field.
    CollectItemAnimation(std::shared_ptr<rt::DisplayObject> item, rt::Point target, rt::Sprite* flightLayer = nullptr);
    // `delay`: milliseconds. `durationFactor`: with 2, the item flies half as fast.
    void start(int delay = 0, double durationFactor = 1);
    const std::shared_ptr<rt::DisplayObject>& item() const { return item_; }

private:
    void fly(double durationFactor);
    void arrive();

    std::shared_ptr<rt::DisplayObject> item_;
    rt::Point targetPoint_; // in coordinates of the flight layer
    rt::Weak<rt::Sprite> flightLayer_;
};

} // namespace hollyfen
