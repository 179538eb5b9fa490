#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

class BubbleCell;

// A snowball that flies to its target cell, covers the cell with snow and disposes itself.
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
