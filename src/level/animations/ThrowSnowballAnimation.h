#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

class BubbleCell;

// A snowball that comes in an arc from the nearer side of the field and buries its cell. It sends COMPLETE when it has burst, and
// frees itself.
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
