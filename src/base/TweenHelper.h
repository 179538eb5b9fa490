#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/DisplayObject.h"

#include <numbers>
#include <optional>

namespace hollyfen {

// Shortcuts for common tweens on the global clock.
class TweenHelper {
public:
    struct Operations {
        std::optional<rt::Point> moveTo;
        std::optional<double> scaleTo, fadeTo;
    };

    static constexpr double deg2rad(double degrees) { return degrees * (std::numbers::pi / 180); }
    static constexpr double rad2deg(double radians) { return radians * (180 / std::numbers::pi); }

    // If `x` or `y` is 0, the object does not move along this axis.
    static void moveToXY(rt::DisplayObject& object, double seconds, int x = 0, int y = 0, rt::Ease ease = rt::Ease::Linear,
                         std::function<void()> onComplete = {});
    static void fadeTo(rt::DisplayObject& object, double seconds, double alpha = 0, rt::Ease ease = rt::Ease::Linear,
                       std::function<void()> onComplete = {});
    static void animateTo(rt::DisplayObject& object, double seconds, const Operations& operations,
                          rt::Ease ease = rt::Ease::Linear, std::function<void()> onComplete = {});
};

} // namespace hollyfen
