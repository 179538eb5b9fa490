#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows a cloud with lightning (CellType::CLOUD_1), rain (CLOUD_2) or sun (CLOUD_3). Set the scale to 0.5, because the image is
// twice as large as a cell.
class CloudCell : public rt::Sprite {
public:
    explicit CloudCell(int cellType) : cellType_(cellType) {}
    void destroy(); // removes the cloud's images and their animations

protected:
    void onCreated() override;

private:
    void buildLightningCloud(double startDelay);
    void buildRainCloud(double startDelay);
    void buildSunnyCloud(double startDelay);
    void emitRaindrops();

    int cellType_;
    rt::SpritePtr cloud_;
};

} // namespace hollyfen
