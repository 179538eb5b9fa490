#include "toolkit/NineSliceMaker.h"

#include "runtime/display/Picture.h"

namespace hollyfen {

// Builds the background of a window in any size. It consists of nine pictures: four corners, four edges and the middle. The
// corners keep their size, and the other pictures are stretched between them. `prefix`: beginning of the pictures' names, such as
// "p" for "p1" to "p9"
std::shared_ptr<NineSliceMaker> NineSliceMaker::makeSpriteFromAtlas(const rt::Atlas& atlas, int width, int height,
                                                                    const std::string& prefix) {
    // The stretched pictures overlap their neighbours a little, so that there are no gaps. A larger overlap would be visible as
    // short lines at the seams.
    constexpr double overlap = 1.0 / 64;

    // Calculate where the three columns and the three rows begin, and how large the middle ones are. For example, if the
    // background is 200 wide and the corners are 64 wide, the columns begin at 0, 64 and 136, and the middle column is 72 wide.
    const double middleWidth = width - 2 * PIECE_SIZE + 2 * overlap, middleHeight = height - 2 * PIECE_SIZE + 2 * overlap;
    const double columnX[] = {0, PIECE_SIZE - overlap, double(width - PIECE_SIZE)};
    const double rowY[] = {0, PIECE_SIZE - overlap, double(height - PIECE_SIZE)};

    // Add the nine pictures, row by row. Stretch those in the middle column horizontally, and those in the middle row vertically.
    auto panel = rt::make<NineSliceMaker>();
    for (std::size_t i = 0; i < PIECES_AMOUNT; ++i) {
        const std::size_t column = i % 3, row = i / 3;
        auto piece = rt::make<rt::Picture>(atlas.find(prefix + std::to_string(i + 1)));
        piece->setSmoothing(false);
        piece->setPosition(columnX[column], rowY[row]);
        if (column == 1 && middleWidth > 0) piece->setWidth(middleWidth);
        if (row == 1 && middleHeight > 0) piece->setHeight(middleHeight);
        panel->add(std::move(piece));
    }
    return panel;
}

} // namespace hollyfen
