#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// The check mark on a target that has been met. It appears in a large size, shrinks and then stays on the target.
class CheckmarkCounter : public rt::Sprite {
public:
    void startAnim();

protected:
    void onCreated() override;

private:
    rt::PicturePtr addPicture(const char* name);
    void showFinalPicture();

    rt::PicturePtr glow_, shadow_, checkMark_;
};

} // namespace hollyfen
