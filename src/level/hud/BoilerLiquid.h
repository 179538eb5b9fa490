#pragma once

#include "runtime/display/Sprite.h"
#include "toolkit/UIParser.h"

namespace rt {
class FrameClip;
}

namespace hollyfen {

// The juice in the score's jar. It shows only where the jar is hollow.
class BoilerLiquid : public rt::Sprite {
public:
    ~BoilerLiquid() override;
    void fill(double share);                                                  // glides there, 0 to 1
    double level() const;                                                     // of the surface, from the top of the hollow
    rt::Rect localBounds() const override { return {0, 0, width_, height_}; } // of the hollow, however high the juice stands

protected:
    void created() override;

private:
    ParseRecordPtr mask_;
    double width_ = 0, height_ = 0;
    std::shared_ptr<rt::FrameClip> juice_;
};

} // namespace hollyfen
