#pragma once

namespace hollyfen {

// Position and size of a level on the screen. The field fills the short side of the screen. Along the long side, it is centred
// between the score panel and the far edge.
struct LevelLayout {
    double scale = 1;      // scale of the level
    double panelScale = 1; // scale of the panel, which always lies at (0, 0)
    double x = 0, y = 0;   // position of the level, in interface units

    struct Screen {
        bool portrait;
        int width, height;           // device pixels
        int unitsWidth, unitsHeight; // interface units
        double fitScale;
        double rootScale; // device pixels per interface unit
    };
    struct Level {
        int emptyRow, emptyColumn;
        double frameWidth, frameHeight; // size of the field with its frame, in field units
        double score;                   // position of the score panel: its x in landscape, its y in portrait
    };
    static LevelLayout of(const Screen& screen, const Level& level);
};

} // namespace hollyfen
