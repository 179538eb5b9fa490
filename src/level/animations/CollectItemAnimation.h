#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Flies something to a point on the screen, as a rule a target's counter, and frees it there. COMPLETE comes while `item` still
// names it.
class CollectItemAnimation : public Effect {
public:
    // `target` in stage pixels. The item must be shown somewhere. It flies in the field's top layer unless told otherwise.
    CollectItemAnimation(std::shared_ptr<rt::DisplayObject> item, rt::Point target, rt::Sprite* flightLayer = nullptr);
    void start(int delay = 0, double speed = 1); // milliseconds; 2 takes twice as long
    const std::shared_ptr<rt::DisplayObject>& item() const { return item_; }

private:
    void fly(double speed);
    void arrive();

    std::shared_ptr<rt::DisplayObject> item_;
    rt::Point targetPoint_; // in the flight layer
    rt::Weak<rt::Sprite> flightLayer_;
};

} // namespace hollyfen
