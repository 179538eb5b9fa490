#pragma once

#include "data/LevelData.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// What lies behind the level and takes the touches that miss it: the blurred picture of its location and the frame of the last
// harvest. It also makes the tiles under the cells, which lie in the level itself. It goes with its level.
class BubbleFieldMask : public rt::Sprite {
public:
    explicit BubbleFieldMask(const LevelData::TileMap& groundMap) : groundMap_(groundMap) {}
    static BubbleFieldMask* instanse();       // none between levels
    static rt::SpritePtr returnFieldImage();  // its tiles
    static std::string backdropOf(int level); // atlas and picture
    rt::SpritePtr fieldBG;                    // the tiles; their size fixes the level's
    rt::SpritePtr fieldMH_img;                // the harvest frame; hidden until the HUD shows it
    void createMegaHarvestField();
    void redrawBubbleFieldMask(); // after every layout pass of the screen
    void destructor();

protected:
    void created() override;

private:
    void drawLocation();
    void drawTiles();
    bool isOpen(int row, int column) const; // nothing beyond the field is
    std::shared_ptr<rt::Batch> makeBed() const;

    LevelData::TileMap groundMap_;
    rt::DisplayPtr picture_;
    rt::Rect drawnFor_; // the screen
};

} // namespace hollyfen
