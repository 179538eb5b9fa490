#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the glass plate on a cell in one of its four stages: stage 1 is whole, stages 2 to 4 have more and more cracks. In stages
// 2 and 3, the glass shimmers.
class GlassGround : public rt::Sprite {
public:
    explicit GlassGround(int phase) : phase_(phase) {} // `phase`: the stage, 1 to 4

protected:
    void created() override;

private:
    void shimmer(rt::DisplayObject& top);

    const int phase_;
};

} // namespace hollyfen
