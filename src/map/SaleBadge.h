#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/data/Owner.h"

#include <functional>

namespace hollyfen {

class Container;

// Hangs below the gold counter while the bank has a sale, and shows how long it lasts.
class SaleBadge : public rt::Owner {
public:
    SaleBadge(Container& goldPanel, std::function<void()> onGone); // the panel must outlive it

    void update(); // the sale may have changed
    double shownHeight() const;

private:
    void showTime(double left);
    void comeOut();
    void goBack();
    void sparkle();

    static inline bool hasComeOut_ = false; // it slides only once for each sale

    Container &panel_, &badge_;
    const double restingY_, titleWidth_;
    std::function<void()> onGone_;
};

} // namespace hollyfen
