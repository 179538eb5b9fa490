#include "toolkit/NineSliceMaker.h"

#include "runtime/display/Picture.h"

namespace hollyfen {

std::shared_ptr<NineSliceMaker> NineSliceMaker::makeSpriteFromAtlas(const rt::Atlas& atlas, int width, int height,
                                                                    const std::string& prefix) {
    // Only the middle column and the middle row are stretched. They overlap their neighbours by this length, so that there are no
    // gaps between the pictures. A larger overlap would be visible as short lines at the seams.
    constexpr double overlap = 1.0 / 64;
    const double middleWidth = width - 2 * PIECE_SIZE + 2 * overlap, middleHeight = height - 2 * PIECE_SIZE + 2 * overlap;
    const double columnX[] = {0, PIECE_SIZE - overlap, double(width - PIECE_SIZE)};
    const double rowY[] = {0, PIECE_SIZE - overlap, double(height - PIECE_SIZE)};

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
