#pragma once

namespace hollyfen {

// Where a level lies on the screen. The field fills the short side and is centred on the long one between the score and the far
// edge.
struct LevelLayout {
    double scale = 1;      // of the level
    double panelScale = 1; // of its panel, which always lies at (0, 0)
    double x = 0, y = 0;   // of the level, in interface units

    struct Screen {
        bool portrait;
        int width, height;           // device pixels
        int unitsWidth, unitsHeight; // interface units
        double fitScale;
        double rootScale; // device pixels of one unit
    };
    struct Level {
        int emptyRow, emptyColumn;
        double frameWidth, frameHeight; // of the field with its frame, in field units
        double score;                   // where the score begins: its x on a wide screen, else its y
    };
    static LevelLayout of(const Screen& screen, const Level& level);
};

} // namespace hollyfen
