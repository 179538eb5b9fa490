#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The flickering flame of a fuse, around its origin. It needs no level. It burns once: taken off the stage, it is out for good.
class CherryBombFire : public rt::Sprite {
protected:
    void created() override;

private:
    void light();
    void flicker();
    void goOut();

    rt::SpritePtr holder_;
    bool throttled_ = false; // it changes only in every second frame
    bool due_ = true;
};

} // namespace hollyfen
