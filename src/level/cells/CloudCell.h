#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// One stage of a cloud: stage 1 has lightning, stage 2 drips, stage 3 lets the sun through. It is twice as large as a cell, so
// the field shows it at half its size.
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
