#pragma once

namespace hollyfen {

// Calculates the position and size of a level on the screen. The field fills the screen's short side and lies between the score
// panel and the boosters.
struct LevelLayout {
    double fieldScale = 1; // scale of the level (BubbleMain), which contains the field
    double panelScale = 1; // scale of the panel around the field (GamePanel); the panel's position is always (0, 0)
    double x = 0, y = 0;   // position of the level, in interface units

    struct Screen {
        bool hasPortraitFormat;
        int widthInPixels, heightInPixels; // device pixels
        int widthInInterfaceUnits, heightInInterfaceUnits;
        double fitScale;               // the screen's aspect ratio divided by 3:2, see Dim::fitScale
        double pixelsPerInterfaceUnit; // device pixels per interface unit
    };
    struct Level {
        int emptyRowsTopMinusBottom;    // empty rows at the top of the field, minus empty rows at the bottom
        int emptyColumnsLeftMinusRight; // empty columns at the left of the field, minus empty columns at the right
        double fieldWidth, fieldHeight; // size of the field with its frame, before the level is scaled
        double scorePanelXOrY;          // x of the score panel on a landscape screen; y on a portrait screen
    };
    static LevelLayout of(const Screen& screen, const Level& level);
};

} // namespace hollyfen
