#pragma once

namespace hollyfen {

// The overlay of a cell, such as a flower or a cloud. A level's `cellMap` contains these codes.
struct CellType {
    static constexpr int INHERIT = -1; // tells BubbleAction::TRANSFORM to keep the cell's old overlay
    static constexpr int BLANK = 0;
    static constexpr int FLOWER_1 = 31, FLOWER_2 = 32, FLOWER_3 = 33;
    static constexpr int FLOWER_RED_1 = 35, FLOWER_RED_2 = 36, FLOWER_RED_3 = 37, FLOWER_RED_4 = 38;
    static constexpr int LEAVES_1 = 51, LEAVES_2 = 52, LEAVES_3 = 53;
    static constexpr int MUSHROOM_1 = 61, MUSHROOM_2 = 62, MUSHROOM_3 = 63, MUSHROOM_4 = 64;
    static constexpr int MUSHROOM_5 = 65; // fully grown; creates new mushrooms in up to three random cells
    static constexpr int SWAMP = 71, SWAMP_GENERATOR = 72;
    static constexpr int SPIDER_WEB = 81, SPIDER = 82;
    static constexpr int CLOUD_1 = 101, CLOUD_2 = 102, CLOUD_3 = 103;
};

} // namespace hollyfen
