#pragma once

#include "data/LevelData.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// The background of a level: the blurred picture of the location, and the frame of the bonus round (MegaHarvest).
class BubbleFieldMask : public rt::Sprite {
public:
    explicit BubbleFieldMask(const LevelData::TileMap& groundMap) : groundMap_(groundMap) {}
    static BubbleFieldMask* instance();      // null between levels
    static rt::SpritePtr returnFieldImage(); // the tiles behind the cells of the current level; null between levels
    // Returns the name of the blurred picture of the level's location. The atlas that contains the picture has the same name.
    static std::string backdropNameOf(int level);
    rt::SpritePtr fieldBG;     // the tiles behind the cells; Display scales the level so that the tiles fit the screen
    rt::SpritePtr fieldMH_img; // the frame for the bonus round (MegaHarvest); hidden until GamePanel shows it
    void createMegaHarvestField();
    void redrawBubbleFieldMask(); // must be called after the screen size has changed
    void disposeWithTiles();

protected:
    void onCreated() override;

private:
    void drawLocationPicture();
    void drawTiles();
    bool isOpen(int row, int column) const; // true if the field has a cell at this place
    std::shared_ptr<rt::QuadBatch> makeWoodenFrame() const;
    void addWoodenBoard(rt::QuadBatch& woodenFrame, const rt::TexturePtr& board, int row, int column) const;

    LevelData::TileMap groundMap_;
    rt::DisplayObjectPtr locationPicture_;
    rt::Rect screenWhenDrawn_; // the screen size for which the picture and the frame were created
};

} // namespace hollyfen
