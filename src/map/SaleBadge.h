#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/data/Owner.h"

#include <functional>

namespace hollyfen {

class Container;

// A badge below the gold counter. It is visible while packs of gold are on sale, and shows how long the sale lasts.
class SaleBadge : public rt::Owner {
public:
    SaleBadge(Container& goldPanel, std::function<void()> onGone); // the panel must outlive this object

    void update(); // call when the sale may have changed
    double shownHeight() const;

private:
    void showTime(double left);
    void comeOut();
    void goBack();
    void sparkle();

    static inline bool hasComeOut_ = false; // true once the badge has slid out for the current sale

    Container &panel_, &badge_;
    const double restingY_, titleWidth_;
    std::function<void()> onGone_;
};

} // namespace hollyfen
