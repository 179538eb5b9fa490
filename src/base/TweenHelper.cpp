#include "base/TweenHelper.h"

namespace hollyfen {

void TweenHelper::moveToXY(rt::DisplayObject& object, double seconds, int x, int y, rt::Ease ease,
                           std::function<void()> onComplete) {
    const double endX = x == 0 ? object.x() : x, endY = y == 0 ? object.y() : y; // 0: keep this coordinate
    animateTo(object, seconds, {.moveTo = rt::Point{endX, endY}}, ease, std::move(onComplete));
}

void TweenHelper::fadeTo(rt::DisplayObject& object, double seconds, double alpha, rt::Ease ease,
                         std::function<void()> onComplete) {
    animateTo(object, seconds, {.fadeTo = alpha}, ease, std::move(onComplete));
}

void TweenHelper::animateTo(rt::DisplayObject& object, double seconds, const Operations& operations, rt::Ease ease,
                            std::function<void()> onComplete) {
    rt::Tween& tween = rt::clock().tween(&object, seconds, ease);
    if (operations.moveTo) tween.moveTo(operations.moveTo->x, operations.moveTo->y);
    if (operations.scaleTo) tween.scaleTo(*operations.scaleTo);
    if (operations.fadeTo) tween.fadeTo(*operations.fadeTo);
    if (onComplete) tween.onComplete(std::move(onComplete));
}

} // namespace hollyfen
