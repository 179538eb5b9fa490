#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

class BubbleCell;

// A snowball that flies from the side of the field to its target cell and covers the cell with snow. Then it sends COMPLETE and
// disposes itself.
class ThrowSnowballAnimation : public rt::Picture {
public:
    static constexpr const char* COMPLETE = "complete";
    explicit ThrowSnowballAnimation(BubbleCell& target);
    void start();

private:
    void land();

    BubbleCell& target_;
};

} // namespace hollyfen
