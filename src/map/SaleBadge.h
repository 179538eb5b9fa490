#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/data/Owner.h"

#include <functional>

namespace hollyfen {

class Container;

// A badge below the player's gold. It is visible while packs of gold are on sale.
class SaleBadge : public rt::Owner {
public:
    // `goldPanel` must outlive this object. `onGone` is called when the badge has disappeared.
    SaleBadge(Container& goldPanel, std::function<void()> onGone);

    void update(); // updates the badge now; the badge also updates itself several times per second
    double shownHeight() const;

private:
    void showTime(double left);
    void comeOut();
    void goBack();
    void sparkle();

    // True during a sale. Static: the badge slides out only once per sale.
    static inline bool hasComeOut_ = false;

    Container &panel_, &badge_;
    const double restingY_, titleWidth_;
    std::function<void()> onGone_;
};

} // namespace hollyfen
