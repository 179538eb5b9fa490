#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/data/CallbackOwner.h"

#include <functional>

namespace hollyfen {

class Container;

// A badge below the panel with the player's gold. The badge is visible while packs of gold are on sale, and shows how long the
// sale lasts.
class SaleBadge : public rt::CallbackOwner {
public:
    // `goldPanel` must exist longer than this object. `onGone` is called when the sale has ended and the badge has disappeared.
    SaleBadge(Container& goldPanel, std::function<void()> onGone);

    void update(); // updates the badge now; the badge also updates itself several times per second
    double visibleHeight() const;

private:
    void showTimeLeft(double secondsLeft);
    void slideIntoView();
    void slideOutOfView();
    void showSparkles();

    // True if the badge has already appeared during the current sale. Static, so that the badge does not slide into view again
    // when the player returns to the map.
    static inline bool hasAppeared_ = false;

    Container &goldPanel_, &badge_;
    const double fullyVisibleY_, titleWidth_;
    std::function<void()> onGone_;
};

} // namespace hollyfen
