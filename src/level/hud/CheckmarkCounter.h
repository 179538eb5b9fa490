#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Ticks off a target: a large check flashes up and shrinks to the small one that stays.
class CheckmarkCounter : public rt::Sprite {
public:
    void startAnim();

protected:
    void created() override;

private:
    rt::PicturePtr addPicture(const char* name);
    void settle();

    rt::PicturePtr glow_, shadow_, check_;
};

} // namespace hollyfen
