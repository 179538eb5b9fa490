#pragma once

#include "runtime/display/Picture.h"

namespace hollyfen {

class BubbleCell;

// A snowball flies in an arc from the nearer side of the field and covers its cell with snow. When it has burst, it sends
// COMPLETE and disposes itself.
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
