#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows a cloud that covers a cell, in one of its three stages: stage 1 has lightning, stage 2 drips, stage 3 lets the sun
// through. The image is twice as large as the cell, so the scale of a CloudCell must be set to 0.5.
class CloudCell : public rt::Sprite {
public:
    explicit CloudCell(int phase) : phase_(phase) {}
    void destroy(); // removes the cloud's images and their animations

protected:
    void created() override;

private:
    void buildDark(double startDelay);
    void buildMiddle(double startDelay);
    void buildLight(double startDelay);
    void drip();

    int phase_;
    rt::SpritePtr cloud_;
};

} // namespace hollyfen
