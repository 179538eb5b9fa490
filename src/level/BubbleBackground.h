#pragma once

#include "data/LevelData.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// White squares under the pieces. They flash in a wave when a booster is armed.
class BubbleBackground : public rt::Sprite {
public:
    explicit BubbleBackground(const LevelData::TileMap& groundMap) : groundMap_(groundMap) {}
    static BubbleBackground* instance(); // the background of the running level; null between levels
    void doLightAnim2();

protected:
    void created() override;

private:
    void blink(double x, double y);

    LevelData::TileMap groundMap_;
};

} // namespace hollyfen
