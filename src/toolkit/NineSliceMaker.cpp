#include "toolkit/NineSliceMaker.h"

#include "runtime/display/Picture.h"

namespace hollyfen {

std::shared_ptr<NineSliceMaker> NineSliceMaker::makeSpriteFromAtlas(const rt::Atlas& atlas, int width, int height,
                                                                    const std::string& prefix) {
    // Length by which the stretched pictures overlap their neighbours. Without this overlap, there would be gaps between the
    // pictures. A larger overlap would be visible as short lines at the seams.
    constexpr double overlap = 1.0 / 64;
    struct Span { // position and size of a column or row of pictures
        double start, length;
    };
    constexpr double ownSize = 0; // a picture with this length is not stretched
    const auto split = [](int total) {
        const int middle = total - 2 * PIECE_SIZE;
        return std::array{Span{0, ownSize}, Span{PIECE_SIZE - overlap, middle + 2 * overlap},
                          Span{double(PIECE_SIZE + middle), ownSize}};
    };
    const std::array<Span, 3> columns = split(width), rows = split(height);

    auto panel = rt::make<NineSliceMaker>();
    for (std::size_t i = 0; i < PIECES_AMOUNT; ++i) {
        const Span &column = columns[i % 3], &row = rows[i / 3];
        auto piece = rt::make<rt::Picture>(atlas.find(prefix + std::to_string(i + 1)));
        piece->setSmoothing(false);
        piece->setPosition(column.start, row.start);
        if (column.length > ownSize) piece->setWidth(column.length);
        if (row.length > ownSize) piece->setHeight(row.length);
        panel->add(std::move(piece));
    }
    return panel;
}

} // namespace hollyfen
