#pragma once

#include "data/LevelData.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// The background behind a level: the blurred picture of its location, and the frame that is shown during MegaHarvest. It receives
// the touches that miss the level. It also creates the tiles under the cells, but BubbleMain displays them. It is disposed
// together with its level.
class BubbleFieldMask : public rt::Sprite {
public:
    explicit BubbleFieldMask(const LevelData::TileMap& groundMap) : groundMap_(groundMap) {}
    static BubbleFieldMask* instanse();       // null between levels
    static rt::SpritePtr returnFieldImage();  // `fieldBG` of the current level
    static std::string backdropOf(int level); // name of the picture and of its atlas
    rt::SpritePtr fieldBG;                    // the tiles; the level is scaled so that they fit the screen
    rt::SpritePtr fieldMH_img;                // the frame for MegaHarvest; hidden until GamePanel shows it
    void createMegaHarvestField();
    void redrawBubbleFieldMask(); // must be called after the screen size has changed
    void destructor();

protected:
    void created() override;

private:
    void drawLocation();
    void drawTiles();
    bool isOpen(int row, int column) const; // false outside the field
    std::shared_ptr<rt::Batch> makeBed() const;

    LevelData::TileMap groundMap_;
    rt::DisplayPtr picture_;
    rt::Rect drawnFor_; // the screen size that the pictures were made for
};

} // namespace hollyfen
