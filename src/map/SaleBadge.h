#pragma once

#include "runtime/anim/Timers.h"
#include "runtime/data/Owner.h"

#include <functional>

namespace hollyfen {

class Container;

// Hangs below the gold counter while the bank has a sale, and counts the sale's time down. The next one catches up with the time
// in which there was none.
class SaleBadge : public rt::Owner {
public:
    SaleBadge(Container& goldPanel, std::function<void()> onGone); // the panel must outlive it
    ~SaleBadge() override { stopCounting(); }

    void update(); // the sale may have changed
    double shownHeight() const;

private:
    void comeOut();
    void sparkle();
    void tick();
    void showTime();
    void stopCounting();

    static inline bool hasComeOut_ = false; // it slides only once for each sale
    static inline double stoppedAt_ = 0;    // seconds of the device's clock; 0: nothing to catch up with

    Container &panel_, &badge_;
    double restingY_;
    std::function<void()> onGone_;
    rt::TimerId counting_ = 0;
};

} // namespace hollyfen
