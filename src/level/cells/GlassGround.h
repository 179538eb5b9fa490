#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A glass plate: whole, or in one of three stages of breaking. In the first two of these stages the glass shimmers.
class GlassGround : public rt::Sprite {
public:
    explicit GlassGround(int phase) : phase_(phase) {} // 1 to 4

protected:
    void created() override;

private:
    void shimmer(rt::DisplayObject& top);

    const int phase_;
};

} // namespace hollyfen
