#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Moves an item to a point on the screen, usually a target's counter, and disposes it there. When COMPLETE is sent, `item` has
// not been disposed yet.
class CollectItemAnimation : public Effect {
public:
    // `target` is in stage pixels. The item must be on the stage. It flies in the field's top layer unless another layer is
    // given.
    CollectItemAnimation(std::shared_ptr<rt::DisplayObject> item, rt::Point target, rt::Sprite* flightLayer = nullptr);
    void start(int delay = 0, double speed = 1); // delay in milliseconds; a `speed` of 2 doubles the flight time
    const std::shared_ptr<rt::DisplayObject>& item() const { return item_; }

private:
    void fly(double speed);
    void arrive();

    std::shared_ptr<rt::DisplayObject> item_;
    rt::Point targetPoint_; // in coordinates of the flight layer
    rt::Weak<rt::Sprite> flightLayer_;
};

} // namespace hollyfen
