#include "games/bubble/animations/CollectItemAnimation.h"

#include "anim/Timers.h"

// Not built yet.
namespace hollyfen {

CollectItemAnimation::CollectItemAnimation(std::shared_ptr<rt::DisplayObject> item, rt::Point target, rt::Sprite* flightLayer)
    : _item(std::move(item)), _targetPoint(target), _flightLayer(flightLayer) {}

void CollectItemAnimation::start(int delay, double) {
    rt::timers().after(delay + 500, this, [this] {
        dispatch(COMPLETE);
        _item->dispose();
    });
}

} // namespace hollyfen
