#pragma once

#include "data/LevelData.h"
#include "display/Sprite.h"

namespace hollyfen {

// What lies behind the level: the blurred picture of its location, a light tile under each cell, the frame of the last harvest.
class BubbleFieldMask : public rt::Sprite {
public:
    explicit BubbleFieldMask(const LevelData::TileMap& groundMap) : groundMap_(groundMap) {}
    static BubbleFieldMask* instanse(); // none between levels
    static inline rt::SpritePtr _fieldBG;       // the tiles; a child of the level, whose size it fixes
    static inline rt::SpritePtr _fieldMH_img;   // the harvest frame; hidden until the HUD shows it
    static rt::SpritePtr returnFieldImage() { return _fieldBG; }
    static void createMegaHarvestField();
    void redrawBubbleFieldMask(); // after every layout pass of the screen
    void destructor();

protected:
    void created() override;

private:
    LevelData::TileMap groundMap_;
};

} // namespace hollyfen
