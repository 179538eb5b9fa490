#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// One stage of a cloud, at twice the field's size: 1 flashes, 2 drips, 3 lets the sun through.
class CloudCell : public rt::Sprite {
public:
    explicit CloudCell(int phase) : phase_(phase) {}
    void destroy(); // leaves it empty and still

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
