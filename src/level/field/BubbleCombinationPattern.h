#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace hollyfen {

// A shape that counts as a match. The pieces are collected in the order of `cells`. The score appears at the middle cell of this
// list.
struct BubbleCombinationPattern {
    static constexpr int SHAPE_5LINE = 1, SHAPE_4LINE = 2, SHAPE_3LINE = 3, SHAPE_L = 4, SHAPE_T = 5;
    struct Offset {
        std::uint8_t dx = 0, dy = 0; // dx: columns to the right; dy: rows down
    };

    int shape;
    int cellCount;
    std::array<Offset, 5> cells;
    int width, height;
    // The cell where the special piece appears. If the player has moved a piece of the match, that piece becomes special instead.
    Offset transformPoint;

    constexpr std::span<const Offset> cellOffsets() const { return {cells.data(), std::size_t(cellCount)}; }
};

} // namespace hollyfen
