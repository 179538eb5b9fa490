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
    void fill(double share); // changes how full the jar is, with an animation; 0: empty, 1: full
    double level() const;    // distance between the top of the jar and the surface of the juice
    rt::Rect localBounds() const override { return {0, 0, width_, height_}; } // always the size of the whole jar

protected:
    void created() override;

private:
    ParseRecordPtr mask_;
    double width_ = 0, height_ = 0;
    std::shared_ptr<rt::FrameClip> juice_;
};

} // namespace hollyfen
