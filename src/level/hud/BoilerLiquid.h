#pragma once

#include "runtime/display/Sprite.h"
#include "toolkit/UIParser.h"

namespace rt {
class FrameClip;
}

namespace hollyfen {

// The juice in the score's jar. It is visible only inside the jar.
class BoilerLiquid : public rt::Sprite {
public:
    ~BoilerLiquid() override;
    void fill(double share); // moves the surface smoothly; `share`: 0 to 1
    double level() const;    // distance of the surface from the top of the jar's inside
    rt::Rect localBounds() const override { return {0, 0, width_, height_}; } // the jar's inside, at any fill level

protected:
    void created() override;

private:
    ParseRecordPtr mask_;
    double width_ = 0, height_ = 0;
    std::shared_ptr<rt::FrameClip> juice_;
};

} // namespace hollyfen
