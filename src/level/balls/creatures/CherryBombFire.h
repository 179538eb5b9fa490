#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The flickering flame of a cherry bomb's fuse. The sprite's position is the centre of the flame. A removed flame cannot be shown
// again.
class CherryBombFire : public rt::Sprite {
protected:
    void onCreated() override;

private:
    void lightFlame();
    void flicker();
    void extinguish();

    rt::SpritePtr flame_;
    bool flickersEverySecondFrame_ = false; // true if the flame changes only in every second frame
    bool flickersNow_ = true;
};

} // namespace hollyfen
