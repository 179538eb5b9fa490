#include "level/field/BubbleFieldMask.h"

#include "assets/Root3dAsset.h"
#include "base/Dim.h"
#include "data/CellGroundType.h"
#include "data/FieldMeasures.h"
#include "data/LocationList.h"
#include "level/AtlasTextures.h"
#include "level/BubbleMain.h"
#include "level/LevelState.h"
#include "runtime/display/Picture.h"
#include "runtime/layout/Layout.h"
#include "toolkit/Root3d.h"

#include <algorithm>

namespace hollyfen {

namespace {

rt::Weak<BubbleFieldMask> currentMask;

constexpr int fieldSize = FieldMeasures::FIELD_SIZE;
constexpr double cellSize = FieldMeasures::CELL_SIZE;
// The top left cell lies this many pixels to the right of the origin of `fieldBG`, and this many pixels below it.
constexpr double margin = 10;
constexpr double tileSize = 69;
constexpr double woodenFrameScale = 0.5, harvestFrameScale = 0.5;

// Size of the blurred picture of a location, in pixels. The height of the texture is rounded up.
constexpr double locationPictureWidth = 1024, locationPictureHeight = 614.4;
constexpr int offsetOfExtraLevels = 10000; // for example, the extra level of location 7 has the number 10007

int locationOf(int level) {
    return level > offsetOfExtraLevels ? level - offsetOfExtraLevels : LocationList::getInstance().levelOfLocation(level);
}

// Draws a layout into a texture. A layout is a vector drawing from a file. Returns null if the file is missing.
// - scale: size of the texture, relative to the drawing
// - pixelsPerUnit: resolution of the texture
rt::TexturePtr renderLayoutToTexture(const char* name, double scale, double pixelsPerUnit) {
    const rt::LayoutPtr layout = rt::loadLayout(name);
    if (!layout) return nullptr;

    // This function draws the layout into a bitmap.
    const rt::Rect area = layout->bounds(0);
    const double pixels = scale * pixelsPerUnit; // number of pixels for each unit of the drawing
    const auto draw = [layout, area, pixels] {
        // Round to whole pixels. Otherwise, a seam would be visible between two copies of the texture.
        rt::Bitmap bitmap(int(area.width * pixels), int(area.height * pixels));
        constexpr int frame = 0;
        // The matrix enlarges the drawing, and moves its top left corner to the corner of the bitmap.
        layout->draw(bitmap, frame, {pixels, 0, 0, pixels, -area.x * pixels, -area.y * pixels});
        return bitmap;
    };

    // Create the texture. If the graphics card loses it later, draw it again.
    const rt::TexturePtr texture = rt::Texture::fromBitmap(draw(), pixelsPerUnit);
    texture->onRestore([draw](const rt::Texture& lost) { lost.upload(draw()); });
    return texture;
}

// Cuts strips of these widths off the edges of the texture.
rt::TexturePtr cropTexture(const rt::TexturePtr& texture, double left, double top, double right, double bottom) {
    const rt::Rect& frame = texture->untrimmedFrame();
    return rt::Texture::region(texture, {frame.x + left, frame.y + top, frame.width - left - right, frame.height - top - bottom});
}

// A board of the wooden frame lies under a cell and is larger than the cell. Returns the width of its edge: how far the board
// extends beyond the cell on each side, in pixels of the field.
double edgeWidthOf(const rt::Texture& board) { return (board.width() * woodenFrameScale - cellSize) / 2; }

// Widths of the edges that are visible on the four sides of a board, in pixels of the field.
struct VisibleEdges {
    double left, top, right, bottom;
};

// Cuts off everything that lies beyond the visible edges.
rt::TexturePtr cropBoard(const rt::TexturePtr& board, const VisibleEdges& visible) {
    const double edge = edgeWidthOf(*board);
    constexpr double texturePixels = 1 / woodenFrameScale; // number of texture pixels in one pixel of the field
    return cropTexture(board, (edge - visible.left) * texturePixels, (edge - visible.top) * texturePixels,
                       (edge - visible.right) * texturePixels, (edge - visible.bottom) * texturePixels);
}

double rootScale() { return Root3d::instance ? Root3d::instance->scaleX() : 1; }

} // namespace

BubbleFieldMask* BubbleFieldMask::instance() { return currentMask.get(); }
rt::SpritePtr BubbleFieldMask::returnFieldImage() { return currentMask ? currentMask->fieldBG : nullptr; }

// Called when a level starts. Creates the background of the level. Despite its name, this class masks nothing.
void BubbleFieldMask::onCreated() {
    currentMask = this;
    drawLocationPicture(); // a blurred picture that covers the whole screen
    drawTiles();           // the tiles behind the cells of the field

    // Create an empty sprite for the frame of the bonus round, which the code calls "mega harvest" (MH). It stays hidden until
    // the bonus round begins.
    fieldMH_img = add(rt::make<rt::Sprite>());
    fieldMH_img->setTouchable(false);
    fieldMH_img->setVisible(false);

    // Remove everything when the level ends.
    on(REMOVED_FROM_STAGE, this, &BubbleFieldMask::disposeWithTiles);
    LevelState::current().on(LevelState::END, this, &BubbleFieldMask::disposeWithTiles);

    screenWhenDrawn_ = Dim::screen; // if the screen size changes, redrawBubbleFieldMask() draws the background again
}

std::string BubbleFieldMask::backdropNameOf(int level) { return "map_loc" + std::to_string(locationOf(level)) + "_blur"; }

// Draws the picture behind the level. It shows the level's location on the map, is blurred, and covers the whole screen. Called
// when the level starts, and again when the size of the screen has changed.
void BubbleFieldMask::drawLocationPicture() {
    // Remove the old picture.
    if (locationPicture_) locationPicture_->dispose();
    locationPicture_ = nullptr;

    // Load the picture. The texture atlas that contains it has the same name.
    const std::string name = backdropNameOf(BubbleMain::getInstance()->gameState->level);
    const rt::TexturePtr texture = textureOf(name, name);
    if (!texture) return;

    // Scale the picture until it is at least as wide and as high as the screen.
    const auto picture = rt::make<rt::Picture>(texture);
    const double scale = std::max(Dim::screen.width / locationPictureWidth, Dim::screen.height / locationPictureHeight);
    picture->setBlend(rt::Blend::None); // the picture has no transparent parts
    picture->setScale(scale);

    // On an upright screen, the picture is wider than the screen. So centre it, which hides the same width on both sides.
    const bool isPortrait = Dim::pixelHeight > Dim::pixelWidth;
    if (isPortrait) {
        const double hiddenWidth = locationPictureWidth * scale - Dim::screen.width;
        const double hiddenPixels = hiddenWidth / scale; // the same width in pixels of the unscaled picture
        picture->setPivot(hiddenPixels / 2, 0);
    }

    // Show the picture behind everything else.
    locationPicture_ = picture;
    addAt(picture, 0);
}

bool BubbleFieldMask::isOpen(int row, int column) const {
    return std::min(row, column) >= 0 && std::max(row, column) < fieldSize &&
           groundMap_[std::size_t(row)][std::size_t(column)] != CellGroundType::CLOSE;
}

// Draws a tile behind each cell of the field, and a wooden frame around the field.
void BubbleFieldMask::drawTiles() {
    // All tiles belong to the sprite `fieldBG`. The first cell lies at (margin, margin) in this sprite.
    fieldBG = rt::make<rt::Sprite>();
    fieldBG->setPosition(BubbleMain::FIELD_X - margin, BubbleMain::FIELD_Y - margin);

    // The game uses the size of `fieldBG` to fit the level into the screen. So this size must be the same in every level, even if
    // the field has no cells at its edges. An invisible square ensures this. On each side, it is 2 * margin larger than the
    // field.
    const double fullSize = fieldSize * cellSize + 4 * margin;
    const auto invisibleSquare = fieldBG->add(rt::make<rt::Quad>(fullSize, fullSize));
    invisibleSquare->setPosition(-margin, -margin);
    invisibleSquare->setVisible(false);

    // Load the picture of a tile. If there is no such picture, create it from a vector drawing.
    rt::TexturePtr tile = textureOf(Root3dAsset::ATLAS_ICONS, "fieldCellLight");
    if (!tile) {
        constexpr double scale = 2; // twice as large as the drawing, so that the tiles are sharp
        tile = renderLayoutToTexture("FieldCellLight", scale, /*pixelsPerUnit=*/1);
    }
    if (!tile) return;

    // Add the frame first, so that it lies behind the tiles.
    fieldBG->add(makeWoodenFrame());

    // Add a tile for each cell. A tile is slightly smaller than a cell, and lies in the middle of the cell.
    for (int row = 0; row < fieldSize; ++row) {
        for (int column = 0; column < fieldSize; ++column) {
            if (!isOpen(row, column)) continue; // the field has a hole in this place
            const auto picture = fieldBG->add(rt::make<rt::Picture>(tile));
            picture->setWidth(tileSize);
            picture->setHeight(tileSize);
            picture->setPosition(margin + cellSize * column + (cellSize - tileSize) / 2,
                                 margin + cellSize * row + (cellSize - tileSize) / 2);
        }
    }
    fieldBG->cacheAsTexture(); // draws all tiles into one texture, to save draw calls
}

// Returns the wooden frame around all open cells. Under each open cell lie five boards that are larger than the cell, the largest
// at the bottom. Their visible edges form the frame.
std::shared_ptr<rt::QuadBatch> BubbleFieldMask::makeWoodenFrame() const {
    auto woodenFrame = rt::make<rt::QuadBatch>();
    for (const rt::TexturePtr& board : framesOf(Root3dAsset::ATLAS_ICONS, "fieldBed/"))
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column)
                if (isOpen(row, column)) addWoodenBoard(*woodenFrame, board, row, column);
    return woodenFrame;
}

// Puts a wooden board under a cell. The board is larger than the cell, so its edges are visible around the cell. Together, the
// edges of all boards form a frame around the field.
void BubbleFieldMask::addWoodenBoard(rt::QuadBatch& woodenFrame, const rt::TexturePtr& board, int row, int column) const {
    // The edge must not be visible on the sides where the cell has a neighbour.
    const double edge = edgeWidthOf(*board);
    const VisibleEdges visible{.left = isOpen(row, column - 1) ? 0 : edge,
                               .top = isOpen(row - 1, column) ? 0 : edge,
                               .right = isOpen(row, column + 1) ? 0 : edge,
                               .bottom = isOpen(row + 1, column) ? 0 : edge};

    // Add the visible part of the board to the frame. (x, y) is the upper left corner of this part.
    const double cellX = margin + cellSize * column, cellY = margin + cellSize * row;
    const double x = cellX - visible.left, y = cellY - visible.top;
    woodenFrame.quads.push_back({cropBoard(board, visible), {woodenFrameScale, 0, 0, woodenFrameScale, x, y}});
}

// Draws the frame of the bonus round (MegaHarvest). It consists of copies of one texture, which lie side by side along all four
// edges of the screen. Called when the bonus round begins, and when the size of the screen has changed.
void BubbleFieldMask::createMegaHarvestField() {
    add(fieldMH_img);               // moves the frame in front of the background
    fieldMH_img->disposeChildren(); // removes the old frame

    // Create the texture. It shows a piece of the upper edge. On a large screen, it gets more pixels, so that it stays sharp.
    const double pixelsPerUnit = std::max(1.0, rootScale());
    const rt::TexturePtr texture = renderLayoutToTexture("FieldCellHarvestMode", harvestFrameScale, pixelsPerUnit);
    if (!texture) return;

    // Adds a copy of the texture. `corner`: a point at the edge of the screen, where the copy begins. `along`: the direction in
    // which the copy runs along this edge. `inwards`: the direction from this edge to the middle of the screen.
    const auto frame = fieldMH_img->add(rt::make<rt::QuadBatch>());
    const auto addCopy = [&](rt::Point corner, rt::Point along, rt::Point inwards) {
        frame->quads.push_back({texture, {along.x, along.y, inwards.x, inwards.y, corner.x, corner.y}});
    };

    // Add the copies along the upper and the lower edge, and then along the right and the left edge.
    constexpr rt::Point right{1, 0}, left{-1, 0}, down{0, 1}, up{0, -1};
    const double width = Dim::screen.width, height = Dim::screen.height;
    for (double x = 0; x < width; x += texture->width()) {
        addCopy({x, 0}, right, down);
        addCopy({x, height}, right, up);
    }
    for (double y = 0; y < height; y += texture->width()) {
        addCopy({width, y}, down, left);
        addCopy({0, y}, down, right);
    }
}

void BubbleFieldMask::redrawBubbleFieldMask() {
    if (Dim::screen == screenWhenDrawn_) return;
    screenWhenDrawn_ = Dim::screen;
    drawLocationPicture();
    createMegaHarvestField();
}

void BubbleFieldMask::disposeWithTiles() {
    fieldBG->dispose();
    dispose();
}

} // namespace hollyfen
