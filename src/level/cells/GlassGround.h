#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the glass plate on a cell. The glass is whole in stage 1 and has more cracks in each stage up to 4.
class GlassGround : public rt::Sprite {
public:
    explicit GlassGround(int stage) : crackStage_(stage) {} // `stage`: 1 (whole glass) to 4 (most cracks)

protected:
    void onCreated() override;

private:
    void shimmer(rt::DisplayObject& top);

    const int crackStage_;
};

} // namespace hollyfen
