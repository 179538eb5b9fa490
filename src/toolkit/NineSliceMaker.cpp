#include "toolkit/NineSliceMaker.h"

#include "runtime/display/Picture.h"

namespace hollyfen {

std::shared_ptr<NineSliceMaker> NineSliceMaker::makeSpriteFromAtlas(const rt::Atlas& atlas, int width, int height,
                                                                    const std::string& prefix) {
    // Length by which the stretched pictures overlap their neighbours. Without this overlap, there would be gaps between the
    // pictures. A larger overlap would be visible as short lines at the seams.
    constexpr double overlap = 1.0 / 64;
    struct Span {
        double offset, length; // length 0: keep the picture's own size
    };
    const auto spans = [](int total) {
        const int inner = total - 2 * PIECE_SIZE;
        return std::array{Span{0, 0}, Span{PIECE_SIZE - overlap, inner + 2 * overlap}, Span{double(inner + PIECE_SIZE), 0}};
    };
    const auto columns = spans(width), rows = spans(height);

    auto panel = rt::make<NineSliceMaker>();
    for (std::size_t i = 0; i < PIECES_AMOUNT; ++i) {
        const Span &column = columns[i % 3], &row = rows[i / 3];
        auto piece = rt::make<rt::Picture>(atlas.find(prefix + std::to_string(i + 1)));
        piece->setSmoothing(false);
        piece->setPosition(column.offset, row.offset);
        if (column.length > 0) piece->setWidth(column.length);
        if (row.length > 0) piece->setHeight(row.length);
        panel->add(std::move(piece));
    }
    return panel;
}

} // namespace hollyfen
