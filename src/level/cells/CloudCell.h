#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows a cloud with lightning (stage 1), rain (stage 2) or sun (stage 3). Set the scale to 0.5, because the image is twice as
// large as a cell.
class CloudCell : public rt::Sprite {
public:
    explicit CloudCell(int phase) : phase_(phase) {}
    void destroy(); // removes the cloud's images and their animations

protected:
    void onCreated() override;

private:
    void buildLightningCloud(double startDelay);
    void buildRainCloud(double startDelay);
    void buildSunnyCloud(double startDelay);
    void emitRaindrops();

    int phase_;
    rt::SpritePtr cloud_;
};

} // namespace hollyfen
