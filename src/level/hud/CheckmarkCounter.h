#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Marks a target as met: a large check mark flashes up and shrinks to a small one, which stays.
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
