#pragma once

#include "runtime/display/Sprite.h"
#include "toolkit/UIParser.h"

namespace rt {
class FrameClip;
}

namespace hollyfen {

// The juice in the jar that displays the score. The higher the score, the fuller the jar.
class BoilerLiquid : public rt::Sprite {
public:
    ~BoilerLiquid() override;
    void fillTo(double share); // with an animation; 0: empty, 1: full
    double surfaceY() const;   // relative to the top of the jar
    // Always returns the size of the whole jar.
    rt::Rect localBounds() const override { return {0, 0, width_, height_}; }

protected:
    void onCreated() override;

private:
    LayoutRecordPtr mask_;
    double width_ = 0, height_ = 0;
    std::shared_ptr<rt::FrameClip> juice_;
};

} // namespace hollyfen
