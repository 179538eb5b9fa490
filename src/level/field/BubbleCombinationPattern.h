#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace hollyfen {

// A shape that makes a match. The order of its cells counts: transform cell, delays and the place of the score follow it.
struct BubbleCombinationPattern {
    static constexpr int SHAPE_5LINE = 1, SHAPE_4LINE = 2, SHAPE_3LINE = 3, SHAPE_L = 4, SHAPE_T = 5;
    struct Offset {
        std::uint8_t dx = 0, dy = 0; // columns to the right, rows down
    };

    int shape;
    int count;
    std::array<Offset, 5> cells;
    int width, height;
    Offset transformPoint; // the cell that receives the special piece

    constexpr std::span<const Offset> coordinates() const { return {cells.data(), std::size_t(count)}; }
};

} // namespace hollyfen
