#pragma once

#include "data/LevelData.h"
#include "display/Picture.h"
#include "display/Sprite.h"

#include <array>

namespace hollyfen {

// White squares under the pieces that flash in a wave when a booster is armed.
class BubbleBackground : public rt::Sprite {
public:
    explicit BubbleBackground(const LevelData::TileMap& groundMap) : groundMap_(groundMap) {}
    static BubbleBackground* instance();
    void doLightAnim2();

protected:
    void created() override;

private:
    LevelData::TileMap groundMap_;
};

} // namespace hollyfen
