#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// A cherry bomb with a burning fuse. The pivot is in the middle of the cherry.
class BombCherry : public rt::Sprite {
public:
    enum Colour { ANY, BLUE, GREEN, ORANGE, RED, MAGENTA, YELLOW };
    explicit BombCherry(Colour colour = ANY) : colour_(colour) {}

protected:
    void onCreated() override;

private:
    const Colour colour_;
};

} // namespace hollyfen
